/** Whether the focus comes back from there, as from help when it's closed. Who leaves a field for that isn't done with it. */
export const getsFocusBack = (next: Element | null) => next?.closest('[data-returns-focus]') != null
