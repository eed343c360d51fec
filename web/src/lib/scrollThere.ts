/** As the `ref` of what may appear out of sight. */
export const scrollThere = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' })
