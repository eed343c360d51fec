/*
 * Waits for a run order from the parent process, performs the sync pass here and passes its
 * progress back. A result or an error message ends the exchange, and then the process exits with 0
 * or 1.
 */
import { setResolvedICloudContainer } from '../container/place.ts'
import { logger } from '../diagnostics/logger.ts'
import { exitAfterGoodbye, openParentChannel } from '../runtime/parentChannel.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { inProcessSyncRunner } from './syncCoordinator.ts'
import { SYNC_WORKER_ICLOUD_ENV, type SyncWorkerMessage, type SyncWorkerOrder } from './syncWorkerProtocol.ts'

// The sync process: one pass over the folder shared with the phone, and then its end.

const { send, listen } = openParentChannel<SyncWorkerMessage, SyncWorkerOrder | null>()
setResolvedICloudContainer(process.env[SYNC_WORKER_ICLOUD_ENV] ?? null)

listen(async (order) => {
  if (order?.type !== 'run') return
  try {
    const { pass } = await inProcessSyncRunner.run(order.trigger, (progress) =>
      send({ type: 'progress', progress }),
    )
    // Sent ahead of the exit, because the parent's runner rejects a pass whose process exits
    // before reporting a result.
    send({ type: 'done', pass })
    exitAfterGoodbye(0)
  } catch (error) {
    send({ type: 'error', message: errorMessage(error) })
    exitAfterGoodbye(1)
  }
})

logger.info('sync.worker_started', { pid: process.pid, parentPid: process.ppid })
