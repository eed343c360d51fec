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

/** How the keys begin of what belongs to the library that this window shows: the next one may show another. */
export function inLibrary(beginning: string) {
  const { library } = globalThis.document?.documentElement.dataset ?? {}
  return library ? `${library}.${beginning}` : beginning
}

/** The keys that begin so. */
export function storedKeys(beginning: string) {
  try {
    return Object.keys(localStorage).filter((key) => key.startsWith(beginning))
  } catch {
    return []
  }
}

/**
 * Waits until no other window is at work on what's stored there, and answers how to let go of it. Null where the browser refuses, as
 * it does with its storage.
 */
export const holdStored = (key: string, signal = new AbortController().signal) =>
  new Promise<(() => void) | null>((resolve) => {
    navigator.locks
      .request(key, { signal }, () => new Promise<void>((letGo) => resolve(letGo)))
      .catch(() => resolve(null))
  })
