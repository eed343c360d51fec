import { statSync } from 'node:fs'

/**
 * Two changes within one tick of the file system's clock can look alike. A file that changed so recently isn't trusted
 * to show the next change.
 */
const CLOCK_TICK_MS = 50
/** Of the file systems on external and older drives that count in whole seconds, some in every other one. */
const COARSE_CLOCK_TICK_MS = 2000

const tickOf = (mtimeMs: number) => (mtimeMs % 1000 === 0 ? COARSE_CLOCK_TICK_MS : CLOCK_TICK_MS)

/**
 * Changes whenever the index does, without opening it; null when that can't be told now. Read it before the index: what is
 * written in between then shows at the next question.
 */
export function indexTag(dbPath: string, now = Date.now()) {
  try {
    // An empty log holds no change: it's there while somebody only reads.
    const facts = [dbPath, `${dbPath}-wal`].map((path) => statSync(path, { throwIfNoEntry: false }))
    if (facts.some((file) => file?.size && file.mtimeMs > now - tickOf(file.mtimeMs))) return null
    return facts.map((file) => (file?.size ? `${file.ino}.${file.size}.${file.mtimeMs}` : '')).join('/')
  } catch {
    // Without a tag the library is read anew, and that says what keeps the index shut.
    return null
  }
}
