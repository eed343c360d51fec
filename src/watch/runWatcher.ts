import { mkdirSync } from 'node:fs'
import { loadProFeaturesIfPro } from '../app/proFeatures.ts'
import { logger } from '../diagnostics/logger.ts'
import { WORKBENCH_LOGS_DIR } from '../filesystem/paths.ts'
import { loadLocalEnv } from '../settings/env.ts'
import { installTitleProcessBackend } from '../title/installTitleProcess.ts'
import { startWatcherDaemon } from './daemon.ts'

/** For a process that does nothing else. It lives until a signal ends it. */
export async function runWatcher() {
  loadLocalEnv()
  await loadProFeaturesIfPro()
  mkdirSync(WORKBENCH_LOGS_DIR, { recursive: true })
  logger.info('watch.daemon.starting', { logsDir: WORKBENCH_LOGS_DIR })
  installTitleProcessBackend()
  const watcher = startWatcherDaemon()
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, () => {
      logger.info('watch.daemon.shutdown', { signal })
      watcher.stop()
      // At once, so that nobody takes a recording for failed whose work ends here. The next start takes it up again.
      process.exit(0)
    })
  }
  logger.info('watch.daemon.ready')
}
