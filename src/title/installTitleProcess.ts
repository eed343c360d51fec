import { logger } from '../diagnostics/logger.ts'
import { forkTitleProcess } from './forkTitleProcess.ts'
import { setLocalTitleBackend } from './localModel.ts'
import { createUtilityTitleBackend } from './utilityTitleBackend.ts'

/**
 * From now on the title model runs beside this process, which it would otherwise take along when it breaks. A process that
 * ends while a model writes inside it is told as a crash, too.
 */
export const installTitleProcessBackend = () =>
  setLocalTitleBackend(
    createUtilityTitleBackend({
      fork: () => forkTitleProcess(),
      onCrash: (code, failedRequests) => logger.error('title.worker_crashed', { code, failedRequests }),
    }),
  )
