import { join } from 'node:path'
import { claim } from '../filesystem/claim.ts'
import { takeLockName } from './fileNames.ts'

/**
 * Keeps every other recorder away from a take's files until the answered function is called: a second server on the same
 * folder would take one that is being recorded for what a crash left. Null when another has it.
 */
export const claimTake = (folder: string, sourceId: string) => claim(join(folder, takeLockName(sourceId)))
