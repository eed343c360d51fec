import { logger } from '../diagnostics/logger.ts'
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

/** Runs one pass at a time. However often another is asked for meanwhile, one follows. */
export function createPasses({ work, quietMs, onProcess, onProcessed }: PassOptions) {
  let quietPeriod: NodeJS.Timeout | undefined
  let isRerunWanted = false
  const control: PassControl = { shouldStop: () => work.stopped, isAwaited: () => isRerunWanted }

  function schedule(reason: string) {
    if (work.stopped) return
    clearTimeout(quietPeriod)
    quietPeriod = setTimeout(run, quietMs, reason)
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
      logger.info('watch.run.start', { reason })
      try {
        const result = await onProcess(control)
        logger.info('watch.run.done', { reason, result })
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
