/**
 * What the window remembers from one start to the next. It's never worth an error: where the storage refuses (it's
 * full or switched off), nothing is remembered.
 */
export function readStored(key: string) {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

/** Null forgets it. */
export function writeStored(key: string, value: string | null) {
  try {
    if (value === null) localStorage.removeItem(key)
    else localStorage.setItem(key, value)
  } catch {
    // The next start then begins afresh.
  }
}

/** The keys that begin so. */
export function storedKeys(beginning: string) {
  try {
    return Object.keys(localStorage).filter((key) => key.startsWith(beginning))
  } catch {
    return []
  }
}
