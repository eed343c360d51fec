import { setTimeout } from 'node:timers/promises'
import { holdLock } from './holdLock.ts'

const ASK_AGAIN_MS = 500

/**
 * Does some work while holding a lock file, once no other process or work does. Null when it's told to stop before its turn
 * has come.
 */
export async function withLock<Answer>(
  lockPath: string,
  work: () => Promise<Answer>,
  shouldStop: () => boolean = () => false,
) {
  let unlock = holdLock(lockPath)
  while (!unlock) {
    if (shouldStop()) return null
    await setTimeout(ASK_AGAIN_MS)
    unlock = holdLock(lockPath)
  }
  try {
    return await work()
  } finally {
    unlock()
  }
}
