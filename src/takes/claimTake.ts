import { join } from 'node:path'
import { holdLock } from '../filesystem/holdLock.ts'
import { removeTakeFile, takeLockName } from './files.ts'

/**
 * Keeps every other recorder away from a take's files until the answered function is called: a second server on the same
 * folder would take one that is being recorded for what a crash left. Null when another has it.
 */
export function claimTake(folder: string, sourceId: string) {
  const name = takeLockName(sourceId)
  const unlock = holdLock(join(folder, name))
  if (!unlock) return null
  return () => {
    removeTakeFile(folder, name)
    unlock()
  }
}
