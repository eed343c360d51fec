export const UNTITLED_TAKE = 'Untitled take'

const TIMESTAMP = /^\d{4}-\d{2}-\d{2}[T ]\d{2}:\d{2}(:\d{2})?(\.\d+)?(Z|[+-]\d{2}:?\d{2})?$/

/** Voice Memos names some recordings by the moment they were made, which printed raw looks like a fault. */
export function takeDisplayName(title: string | null | undefined, timeZone?: string) {
  const name = title?.trim()
  if (!name) return UNTITLED_TAKE
  const time = new Date(TIMESTAMP.test(name) ? name : Number.NaN)
  if (Number.isNaN(time.getTime())) return name
  const day = time.toLocaleDateString('en-US', { month: 'short', day: 'numeric', year: 'numeric', timeZone })
  return `Memo from ${day}`
}
