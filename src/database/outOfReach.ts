import { dirname } from 'node:path'
import { APP_DISPLAY_NAME } from '../app/product.ts'
import { ROOM_TO_OPEN_BYTES, roomIn } from '../filesystem/diskRoom.ts'

/** Nothing is wrong with the index itself: it opens as soon as the reason has passed. */
export class OutOfReachError extends Error {
  override name = 'OutOfReachError'
}

/** On a full disk SQLite mostly speaks of a disk that can't be read or written. */
const isFullDisk = (code: string, roomBytes: number) =>
  /^(?:ENOSPC|SQLITE_FULL)$/.test(code) || (code.startsWith('SQLITE_IOERR') && roomBytes < ROOM_TO_OPEN_BYTES)

/** Also what comes of a drive that isn't there. */
const isShutOut = (code: string) =>
  /^(?:EACCES|EPERM|EROFS|ENOENT|SQLITE_CANTOPEN|SQLITE_READONLY)/.test(code)

/** In words that can be shown; null for a fault of the index. */
export function whyOutOfReach(error: unknown, path: string, roomBytes = roomIn(dirname(path))) {
  const code = error instanceof Error && 'code' in error ? String(error.code) : ''
  if (isFullDisk(code, roomBytes)) {
    return 'The disk is full. Your library is safe, and opens once there’s some room.'
  }
  if (!isShutOut(code)) return null
  return `${APP_DISPLAY_NAME} can’t get at its own folder, ${dirname(path)}. Your library opens as soon as it can.`
}
