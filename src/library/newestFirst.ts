interface Dated {
  sourceId: string
  recordedAt: string | null
}

/** By code units, so that equal dates keep one order from pass to pass. */
export function newestFirst(a: Dated, b: Dated) {
  const [dateA, dateB] = [a.recordedAt ?? '', b.recordedAt ?? '']
  if (dateA !== dateB) return dateA > dateB ? -1 : 1
  return a.sourceId < b.sourceId ? -1 : 1
}
