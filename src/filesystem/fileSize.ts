import { statSync } from 'node:fs'

/** Null when there is no such file, whatever the reason: paths from elsewhere may hold what no file system takes. */
export function fileSize(path: string) {
  try {
    const facts = statSync(path, { throwIfNoEntry: false })
    return facts?.isFile() ? facts.size : null
  } catch {
    return null
  }
}
