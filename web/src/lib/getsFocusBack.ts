/** Whoever goes there from a field isn't done with it: help gives the focus back when it's closed. */
export const getsFocusBack = (next: Element | null) => next?.closest('[data-returns-focus]') != null
