import { logger } from '../diagnostics/logger.ts'
import { newsFilter } from '../diagnostics/newsFilter.ts'
import type { PassControl } from '../runtime/passControl.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { isRecord } from '../shared/isRecord.ts'
import type { DaemonWork } from './daemonWork.ts'

interface PassOptions {
  work: DaemonWork
  /** How long nothing must have changed before a pass begins: iCloud may still be writing. */
  quietMs: number
  onProcess: (control: PassControl) => Promise<unknown>
  /** Called after a pass that had something to do. */
  onProcessed: () => void
}

const PASS = 'pass'
/** How often the log says of passes that find nothing that there are any. */
const SIGN_OF_LIFE_MS = 3_600_000

/** Runs one pass at a time. However often another is asked for meanwhile, one follows. */
export function createPasses({ work, quietMs, onProcess, onProcessed }: PassOptions) {
  let quietPeriod: NodeJS.Timeout | undefined
  let isRerunWanted = false
  const isNewReason = newsFilter()
  const isNewResult = newsFilter()
  let toldAt = 0
  const control: PassControl = { shouldStop: () => work.stopped, isAwaited: () => isRerunWanted }

  function schedule(reason: string) {
    if (work.stopped) return
    clearTimeout(quietPeriod)
    quietPeriod = setTimeout(run, quietMs, reason)
  }

  /** Every few minutes, all year, there's nothing new to tell. */
  function logDone(reason: string, result: unknown) {
    const isNews = isNewResult(result)
    if (!isNews && performance.now() - toldAt < SIGN_OF_LIFE_MS) return
    toldAt = performance.now()
    logger.info('watch.run.done', { reason, ...(isNews && { result }) })
  }

  async function run(reason: string) {
    if (work.stopped) return
    if (work.isRunning(PASS)) {
      isRerunWanted = true
      logger.debug('watch.run.coalesce', { reason })
      return
    }
    isRerunWanted = false
    await work.run(PASS, async () => {
      if (isNewReason(reason)) logger.info('watch.run.start', { reason })
      try {
        const result = await onProcess(control)
        logDone(reason, result)
        if (isRecord(result) && Number(result.processed) > 0 && !work.stopped) onProcessed()
      } catch (error) {
        logger.error('watch.run.failed', { reason, message: errorMessage(error) })
      }
    })
    if (isRerunWanted) schedule('coalesced')
  }

  return {
    schedule,
    /** At once, without waiting for quiet. */
    run,
    isRunning: () => work.isRunning(PASS),
    stop: () => clearTimeout(quietPeriod),
  }
}
