import { recordProcessingRequest } from '../database/processingRequests.ts'
import { logger } from '../diagnostics/logger.ts'
import { joinTakeFamilies } from '../library/joinTakeFamilies.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import type { ServerState } from './serverState.ts'

/**
 * Brings the library up to takes that were just saved. They are safe whatever goes wrong here: the next save or start
 * makes up for it.
 */
export async function takeInSavedTakes({ startup, library, takes, withIndex }: ServerState) {
  try {
    if (startup.kind === 'ok') await withIndex((index) => joinTakeFamilies(index, library, takes.folder))
  } catch (error) {
    logger.warn('take.join_failed', { message: errorMessage(error) })
  }
  library.refresh()
}

/** Whoever has just sung it reads its words first. */
export function processTakeNow({ startup, hooks, withIndex }: ServerState, sourceId: string) {
  if (startup.kind !== 'ok') return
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
