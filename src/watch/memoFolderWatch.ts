import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { logger } from '../diagnostics/logger.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { syncedStoreDbPath } from '../voice-memos/syncedStore.ts'
import { mereReadsOf } from './databaseLog.ts'
import type { WatchFolder } from './folderWatch.ts'
import { INTERESTING_EXT } from './interestingFiles.ts'

interface MemoFolderWatchOptions {
  folder: string
  watchFn: WatchFolder
  /** The wait before the first new try; each further one doubles it, up to the longest. */
  firstRetryMs: number
  longestRetryMs: number
  onChange: (reason: string) => void
}

/**
 * Watches where Voice Memos keeps its recordings. That fails for many reasons that pass: the folder isn't there yet, the
 * user hasn't given their permission, the Mac is just starting. So it goes on trying.
 */
export function createMemoFolderWatch(options: MemoFolderWatchOptions) {
  const { folder, watchFn, firstRetryMs, longestRetryMs, onChange } = options
  let watch: ReturnType<WatchFolder> | null = null
  let retry: NodeJS.Timeout | null = null
  let retryMs = firstRetryMs
  let failures = 0

  function stop() {
    clearRetry()
    watch?.close()
    watch = null
  }

  function clearRetry() {
    if (retry) clearTimeout(retry)
    retry = null
  }

  function retryLater() {
    if (retry) return
    retry = setTimeout(arm, retryMs, 'retry')
    retryMs = Math.min(2 * retryMs, longestRetryMs)
  }

  /** Only the first failure in a row is news. */
  function fail(reason: string, message: string, isMissing = false) {
    failures++
    if (failures > 1) logger.info('watch.fs_retry_failed', { reason, attempt: failures, message })
    else if (isMissing) logger.warn('watch.store_missing', { recordingsDir: folder })
    else logger.error('watch.fs_start_failed', { recordingsDir: folder, message, reason })
    retryLater()
  }

  function start() {
    const logPath = `${syncedStoreDbPath(folder)}-wal`
    const isMereRead = mereReadsOf(logPath)
    const started = watchFn(folder, { persistent: true }, (_event, name) => {
      if (name === null) return onChange('fs')
      // Reading the store is what a pass begins with, and must not bring about the next.
      if (join(folder, name) === logPath && isMereRead()) return
      if (INTERESTING_EXT.test(name)) onChange(`fs:${name}`)
    })
    started.on('error', (error) => {
      logger.error('watch.fs_error', { message: errorMessage(error) })
      if (watch !== started) return
      stop()
      retryLater()
    })
    return started
  }

  /** Does nothing while the watch holds. It doesn't survive its folder, even when that comes back. */
  function arm(reason: string) {
    const isThere = existsSync(folder)
    if (watch && isThere) return
    stop()
    if (!isThere) return fail(reason, 'missing', true)
    try {
      watch = start()
    } catch (error) {
      return fail(reason, errorMessage(error))
    }
    const afterFailures = failures > 0 && { afterFailures: failures }
    logger.info('watch.fs_started', { recordingsDir: folder, reason, ...afterFailures })
    // A memo may have come while nothing watched.
    if (afterFailures) onChange('fs_rearmed')
    failures = 0
    retryMs = firstRetryMs
  }

  return { arm, stop }
}
