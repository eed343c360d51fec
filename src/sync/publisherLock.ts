import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { claim } from '../filesystem/claim.ts'
import { isMac } from '../runtime/hostPlatform.ts'
import { fileStemForSourceId } from '../shared/sourceIds.ts'

const WAIT_MS = 5000
const ASK_AGAIN_MS = 100

/** Outside every home folder: a product writes one log on this Mac, wherever else a trial of it keeps a library. */
const userCacheFolder = () =>
  isMac() ? join(homedir(), 'Library', 'Caches') : process.env.XDG_CACHE_HOME || join(homedir(), '.cache')

/**
 * Makes this process the only one that announces and publishes for a device, until the answered function is called or the
 * process ends. Null when another one still does after some seconds; what is owed then waits for the next pass.
 */
export async function holdPublisherLock(deviceId: string) {
  const path = join(userCacheFolder(), 'pellucrane', `publisher-${fileStemForSourceId(deviceId)}.lock`)
  const deadline = performance.now() + WAIT_MS
  for (;;) {
    const unlock = claim(path)
    if (unlock || performance.now() > deadline) return unlock
    await setTimeout(ASK_AGAIN_MS)
  }
}
