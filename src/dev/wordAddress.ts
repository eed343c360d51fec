/** What stands at an address: the names from the top of the words down to it, and in a list its number. */
export const valueAt = (words: unknown, keys: readonly string[]) =>
  keys.reduce<unknown>((value, key) => {
    // Only what it holds itself: everything has a `constructor`.
    const isThere = typeof value === 'object' && value !== null && Object.hasOwn(value, key)
    return isThere ? (value as Record<string, unknown>)[key] : undefined
  }, words)

/** The address must be that of a value, which is replaced. */
export function putAt(words: unknown, address: string, value: unknown) {
  const keys = address.split('/')
  const last = keys.pop() ?? ''
  Object.assign(valueAt(words, keys) as object, { [last]: value })
}
