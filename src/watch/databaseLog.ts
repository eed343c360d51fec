import { statSync } from 'node:fs'

function factsOf(path: string) {
  try {
    const { size, mtimeMs } = statSync(path)
    return { size, mtimeMs }
  } catch {
    return null
  }
}

/**
 * Answers a function that tells whether a database's write-ahead log changed only because somebody read the database.
 * SQLite makes an empty log where a reader finds none, and touches the log at each read of the superuser's.
 */
export function mereReadsOf(logPath: string) {
  let before = factsOf(logPath)
  return () => {
    const now = factsOf(logPath)
    const isTouched = now !== null && now.size === before?.size && now.mtimeMs === before.mtimeMs
    before = now
    return isTouched || now?.size === 0
  }
}
