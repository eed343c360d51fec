import { logger } from '../diagnostics/logger.ts'
import { forkHelper, type HelperProcess } from '../runtime/forkHelper.ts'
import { setLocalTitleBackend } from './askTitleModel.ts'
import { createUtilityTitleBackend } from './utilityTitleBackend.ts'

const worker = new URL('./titleWorker.js', import.meta.url)

/**
 * From now on the title model runs beside this process, which it would otherwise take along when it breaks. A process that
 * ends while a model writes inside it is told as a crash, too.
 */
export const installTitleProcessBackend = (fork: (module: URL) => HelperProcess = forkHelper) =>
  setLocalTitleBackend(
    createUtilityTitleBackend({
      fork: () => fork(worker),
      onCrash: (code, failedRequests) => logger.error('title.worker_crashed', { code, failedRequests }),
    }),
  )
