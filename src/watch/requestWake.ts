import { openProcessingRequestIds } from '../database/processingRequests.ts'
import type { WithIndex } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'

const SHOWN = 5

/**
 * Answers a function that asks for a pass when other takes are requested than the last time. A request may stay open for
 * long, while a model is missing: to ask for it each time would list the whole library over and over.
 */
export function createRequestWake(withIndex: WithIndex, schedule: (reason: string) => void) {
  let lastSeen = ''

  return () => {
    const requested = withIndex(openProcessingRequestIds)
    const seen = requested.join()
    if (seen === lastSeen) return
    lastSeen = seen
    if (requested.length === 0) return
    const sourceIds = requested.slice(0, SHOWN).map((sourceId) => sourceId.slice(0, 16))
    logger.info('watch.request.wake', { open: requested.length, sourceIds })
    schedule('request')
  }
}
