/** "6/23/26" on this Mac's clock: a take made late in the evening belongs to that evening. */
export function shortRecordedDate(recordedAt: string | null | undefined) {
  const date = new Date(recordedAt ?? '')
  const year = date.getFullYear()
  if (!(year >= 1000 && year <= 9999)) return null
  return `${date.getMonth() + 1}/${date.getDate()}/${String(year).slice(-2)}`
}

/** What a clip is called until the titler has heard it. The date is the recording's, not the cut's. */
export function snippetName(
  parentTitle: string | null | undefined,
  parentRecordedAt: string | null | undefined,
) {
  const title = parentTitle?.trim()
  const date = shortRecordedDate(parentRecordedAt)
  return `${title ? `clip from "${title}"` : 'clip'}${date ? ` | ${date}` : ''}`
}
