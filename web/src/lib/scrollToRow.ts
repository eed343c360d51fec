const WITHIN_ITS_LIST = { block: 'nearest', container: 'nearest' } as const

/** Brings a row into sight by its list alone. In a small window the open track would else slide away for it. */
export const scrollToRow = (row: Element | null | undefined) =>
  row?.closest('li')?.scrollIntoView(WITHIN_ITS_LIST)
