import { accessSync, constants, existsSync } from 'node:fs'
import { dirname } from 'node:path'
import { errorMessage } from '../shared/errorMessage.ts'
import { ROOM_TO_OPEN_BYTES, roomIn } from './diskRoom.ts'
import { WORKBENCH_HOME } from './paths.ts'

const FULL = 'The disk is full.'
const READ_ONLY = 'The disk can’t be written to.'

const WORDS = new Map([
  ['ENOSPC', FULL],
  ['EDQUOT', FULL],
  ['SQLITE_FULL', FULL],
  ['EROFS', READ_ONLY],
  ['SQLITE_READONLY', READ_ONLY],
])

/** What the disk itself says on which something lies, or was to lie. */
function codeOfDisk(path: string): string {
  if (!existsSync(path)) return codeOfDisk(dirname(path))
  try {
    accessSync(path, constants.W_OK)
  } catch (error) {
    return String((error as NodeJS.ErrnoException).code)
  }
  return roomIn(path) < ROOM_TO_OPEN_BYTES ? 'ENOSPC' : ''
}

/** SQLite speaks of a disk error or a file that won't open, and Node of a missing folder when it can't make one. */
const isVague = ({ code = '', syscall }: NodeJS.ErrnoException) =>
  /^SQLITE_(?:IOERR|CANTOPEN)/.test(code) || (code === 'ENOENT' && syscall === 'mkdir')

/**
 * A failure as its user reads it: of a disk that is full or can't be written to in plain words. What is logged or stored
 * keeps the system's own, which others look for.
 */
export function shownMessage(error: unknown) {
  if (!(error instanceof Error)) return errorMessage(error)
  const { code = '', path = WORKBENCH_HOME } = error as NodeJS.ErrnoException
  return WORDS.get(isVague(error) ? codeOfDisk(path) : code) ?? errorMessage(error)
}
