import { logger } from '../diagnostics/logger.ts'
import type { SyncTrigger } from '../shared/containerSync.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import type { DaemonWork } from './daemonWork.ts'

export interface SyncStep {
  /** As the log calls it. */
  name: 'device_sync' | 'apple_notes_sync' | 'container_sync'
  /** Asked anew each time, since the user may change it. */
  isOn: () => boolean
  sync: (trigger: SyncTrigger) => Promise<unknown>
  /** Whether the log has to hear of what came out. */
  isNews: (result: unknown) => boolean
  onDone?: () => void
}

/** One after the other. A step that still runs from the last time is passed over, and one that fails stops no other. */
export async function runSyncSteps(steps: readonly SyncStep[], reason: SyncTrigger, work: DaemonWork) {
  for (const { name, isOn, sync, isNews, onDone } of steps) {
    if (work.stopped || work.isRunning(name) || !isOn()) continue
    await work.run(name, async () => {
      try {
        const result = await sync(reason)
        if (isNews(result)) logger.info(`watch.${name}.done`, { reason, result })
        onDone?.()
      } catch (error) {
        logger.error(`watch.${name}.failed`, { reason, message: errorMessage(error) })
      }
    })
  }
}
