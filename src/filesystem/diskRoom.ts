import { statfsSync } from 'node:fs'

/** With less, SQLite can't make the files that it needs to open an index, be it only to read. */
export const ROOM_TO_OPEN_BYTES = 1 << 20

/** How much may still be written into a folder. */
export function roomIn(folder: string) {
  try {
    const { bavail, bsize } = statfsSync(folder)
    return bavail * bsize
  } catch {
    return Number.POSITIVE_INFINITY
  }
}
