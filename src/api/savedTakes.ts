import { setTimeout } from 'node:timers/promises'
import { recordProcessingRequest } from '../database/processingRequests.ts'
import { logger } from '../diagnostics/logger.ts'
import { joinTakeFamilies } from '../library/joinTakeFamilies.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import type { ServerState } from './serverState.ts'

/**
 * Brings the library up to takes that were just saved. They are safe whatever goes wrong here: the next save or start
 * makes up for it.
 */
export async function takeInSavedTakes({ startup, library, takes, indexQueue, withIndex }: ServerState) {
  try {
    if (startup.kind === 'ok') {
      await indexQueue.wait()
      await withIndex((index) => joinTakeFamilies(index, library, takes.folder))
    }
  } catch (error) {
    logger.warn('take.join_failed', { message: errorMessage(error) })
  }
  library.refresh()
}

/** Has a new take worked on before all others: its singer waits for the words. */
async function processTakeNow({ startup, hooks, indexQueue, withIndex }: ServerState, sourceId: string) {
  if (startup.kind !== 'ok') return
  await indexQueue.wait()
  const requestedAt = new Date().toISOString()
  try {
    withIndex((index) =>
      recordProcessingRequest(index, { sourceId, requestedAt, requestedBy: 'record-a-take' }),
    )
  } catch (error) {
    logger.warn('take.request_failed', { sourceId, message: errorMessage(error) })
  }
  hooks.wakeWatcher?.('take_saved')
}

/**
 * Ends the take that's being recorded, and answers once it's encoded. It has its place before that: a page that is loaded
 * meanwhile would show it as a track of its own. Null when that take isn't open, or holds nothing.
 */
export async function saveTake(server: ServerState, sourceId: string) {
  const { takes, library } = server
  if (takes.current?.sourceId !== sourceId) return null
  const [saved] = await Promise.all([takes.finish(sourceId), takeInSavedTakes(server)])
  library.refresh()
  if (saved) await processTakeNow(server, sourceId)
  return saved
}

/** A window that records sends what it hears many times a second. */
const LOST_AFTER_MS = 5000

/**
 * For when a page is loaded. The window that was recording may have crashed; or it's another one, which goes on and must be
 * left alone.
 */
export async function saveTakeIfLost(server: ServerState) {
  const { takes } = server
  const before = takes.current
  if (!before) return
  await setTimeout(LOST_AFTER_MS, undefined, { ref: false })
  const { sourceId, seconds } = before
  if (takes.current?.sourceId !== sourceId || takes.current.seconds !== seconds) return
  logger.info('take.stale_finished', { sourceId })
  try {
    await saveTake(server, sourceId)
  } catch (error) {
    // The next start saves it.
    logger.warn('take.stale_failed', { sourceId, message: errorMessage(error) })
  }
}

/** Saves what was being recorded when the app last stopped, or the profile was begun anew. */
export async function recoverTakes(server: ServerState) {
  // The version that left them there finishes them.
  if (server.startup.kind === 'newer-profile') return
  try {
    await server.takes.recover()
    await takeInSavedTakes(server)
  } catch (error) {
    logger.warn('take.recover_failed', { message: errorMessage(error) })
  }
}
