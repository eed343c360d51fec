/** Fields that differ each time, whatever was found. */
const ASIDE = ['at', 'durationMs', 'trigger']

/**
 * For the log of what is looked at every few minutes: answers whether this isn't just what was found the last time.
 */
export function newsFilter() {
  let last: string | undefined
  return (found: unknown) => {
    const said = JSON.stringify(found, (key, value) => (ASIDE.includes(key) ? undefined : value))
    const isNews = said !== last
    last = said
    return isNews
  }
}
