/** As the `ref` of a line that says what went wrong, which may appear out of sight. */
export const scrollThere = (line: HTMLElement | null) => line?.scrollIntoView({ block: 'nearest' })
