import { mkdirSync } from 'node:fs'
import Database from 'better-sqlite3'
import { loadProFeaturesIfPro } from '../app/proFeatures.ts'
import { NewerLibraryError } from '../database/open.ts'
import { type WithIndex, withIndex } from '../database/withIndex.ts'
import { emptyFullLog, logger } from '../diagnostics/logger.ts'
import { WORKBENCH_LOGS_DIR } from '../filesystem/paths.ts'
import { compareVersions } from '../profile/startupVerdict.ts'
import { repeat } from '../runtime/repeat.ts'
import { loadLocalEnv } from '../settings/env.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { installTitleProcessBackend } from '../title/installTitleProcess.ts'
import { startWatcherDaemon } from './daemon.ts'
import { AGENT_LOGS, leaveWorkToApp } from './launchAgent.ts'

const END_AFTER_MS = 5 * 60_000
const LOOK_AT_LOGS_MS = 3_600_000

function emptyFullLogs() {
  for (const path of Object.values(AGENT_LOGS)) emptyFullLog(path)
}

/** launchd starts the watcher again as soon as it has ended, in whatever version is installed by then. Hence the wait. */
function giveUp(error: unknown) {
  logger.error('watch.daemon.no_library', { message: errorMessage(error) })
  setTimeout(() => process.exit(1), END_AFTER_MS)
}

/** What is compiled for one version of Node doesn't fit the next, and nobody compiles it anew before the next set-up. */
function databaseFitsNode() {
  try {
    new Database(':memory:').close()
    return true
  } catch {
    return false
  }
}

/** For a process that does nothing else. It lives until a signal ends it, or a library that it can't work on. */
export async function runWatcher() {
  loadLocalEnv()
  await loadProFeaturesIfPro()
  mkdirSync(WORKBENCH_LOGS_DIR, { recursive: true })
  repeat(emptyFullLogs, LOOK_AT_LOGS_MS)
  logger.info('watch.daemon.starting', { logsDir: WORKBENCH_LOGS_DIR })
  try {
    if (compareVersions().kind !== 'ok') throw new NewerLibraryError()
    withIndex(() => {})
  } catch (error) {
    giveUp(error)
    if (!databaseFitsNode()) leaveWorkToApp()
    return
  }
  installTitleProcessBackend()

  let isOutdated = false
  /** The app may be updated while this process runs, and the library with it. */
  const whileUpToDate: WithIndex = (work) => {
    try {
      return withIndex(work)
    } catch (error) {
      if (error instanceof NewerLibraryError && !isOutdated) {
        isOutdated = true
        watcher.stop()
        giveUp(error)
      }
      throw error
    }
  }
  const watcher = startWatcherDaemon({}, whileUpToDate)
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
