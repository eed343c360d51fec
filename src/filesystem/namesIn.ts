import { readdirSync } from 'node:fs'

/** The names in a folder, in one order on every file system; null when it's missing or can't be read. */
export function namesIn(folder: string) {
  try {
    return readdirSync(folder).sort()
  } catch {
    return null
  }
}
