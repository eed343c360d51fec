import { statfsSync } from 'node:fs'
import { dirname } from 'node:path'

/** With less, SQLite can't make the files that it needs to open an index, be it only to read. */
const ROOM_TO_OPEN_BYTES = 1 << 20

/** Passes by itself as soon as there's room. */
export class FullDiskError extends Error {
  override name = 'FullDiskError'

  constructor(cause: unknown) {
    super('The disk is full. Your library is safe, and opens once there’s some room.', { cause })
  }
}

function roomBeside(path: string) {
  try {
    const { bavail, bsize } = statfsSync(dirname(path))
    return bavail * bsize
  } catch {
    return Number.POSITIVE_INFINITY
  }
}

/** On a full disk SQLite mostly speaks of a disk that can't be read or written. */
export function isFullDisk(error: unknown, path: string, roomBytes = roomBeside(path)) {
  const code = error instanceof Error && 'code' in error ? String(error.code) : ''
  if (code === 'ENOSPC' || code === 'SQLITE_FULL') return true
  return code.startsWith('SQLITE_IOERR') && roomBytes < ROOM_TO_OPEN_BYTES
}
