import { rmSync } from 'node:fs'
import { dirname } from 'node:path'
import { holdLock } from './holdLock.ts'

/** Nobody holds it for more than an instant. */
const WAIT_MS = 2000

const holdFolderLock = (path: string) => holdLock(`${dirname(path)}.lock`, WAIT_MS)

/**
 * Holds a lock file as `holdLock` does, but one that goes with its lock. Whoever opened it an instant before it went would
 * hold a lock that nobody else can see. So it comes and goes only under a lock that stays, beside its folder.
 */
export function claim(path: string) {
  const unlockFolder = holdFolderLock(path)
  if (!unlockFolder) return null
  const unlock = holdLock(path)
  unlockFolder()
  return unlock && (() => release(path, unlock))
}

function release(path: string, unlock: () => void) {
  const unlockFolder = holdFolderLock(path)
  try {
    if (unlockFolder) rmSync(path, { force: true })
  } catch {
    // A lock file that stays is harmless: the next claim takes it over, and removes it in the end.
  }
  unlock()
  unlockFolder?.()
}
