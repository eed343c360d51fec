import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { holdLock } from '../src/filesystem/holdLock.ts'
import { QUIT_DRAIN_MS } from './quit.ts'

const LOOK_AGAIN_MS = 100

/**
 * Whether no other running app has this data folder. A second one would move the page to another port for good, and
 * typed words that only the page still has stay behind at the old one. An app that is just quitting is waited for.
 */
export async function claimDataFolder(folder: string, waitMs = QUIT_DRAIN_MS) {
  const askedAt = performance.now()
  for (;;) {
    const release = holdLock(join(folder, 'app.lock'))
    if (release) {
      // Ends with the process; until then somebody has to keep hold of it.
      process.once('exit', release)
      return true
    }
    if (performance.now() - askedAt >= waitMs) return false
    await setTimeout(LOOK_AGAIN_MS)
  }
}
