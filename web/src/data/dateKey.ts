/** The local day a recording was made on. Compared as text, days come in their order; an unreadable date is no day. */
export function dateKeyFromIso(iso: string) {
  const date = new Date(iso)
  if (Number.isNaN(date.getTime())) return ''
  const [year, month, day] = [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(String)
  return `${year}-${month?.padStart(2, '0')}-${day?.padStart(2, '0')}`
}
