import { existsSync, watch as watchFolder } from 'node:fs'
import { logger } from '../diagnostics/logger.ts'
import { newsFilter } from '../diagnostics/newsFilter.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import type { WatchFolder } from './folderWatch.ts'
import { INTERESTING_EXT } from './interestingFiles.ts'

interface ImportFolderWatchOptions {
  /** The folder as it's set now, or null. */
  findFolder: () => string | null
  onChange: (reason: string) => void
}

/** Watches the folder that the user chose to import from, with all below it. */
export function createImportFolderWatch({ findFolder, onChange }: ImportFolderWatchOptions) {
  let watch: ReturnType<WatchFolder> | null = null
  let watched: string | null = null
  const isNews = newsFilter()

  function stop() {
    watch?.close()
    watch = null
  }

  function start(folder: string) {
    const started = watchFolder(folder, { persistent: true, recursive: true }, (_event, name) => {
      if (name === null) onChange('import')
      else if (INTERESTING_EXT.test(name)) onChange(`import:${name}`)
    })
    started.on('error', (error) => logger.error('watch.import_fs_error', { message: errorMessage(error) }))
    return started
  }

  /** Follows the setting. Does nothing while the folder it names is watched. A drive that is taken out ends that. */
  function arm(reason: string) {
    const importFolderPath = findFolder()
    const isThere = importFolderPath !== null && existsSync(importFolderPath)
    if (watch && isThere && importFolderPath === watched) return
    stop()
    watched = importFolderPath
    const isOther = isNews({ importFolderPath, isThere })
    if (importFolderPath === null) {
      if (isOther) logger.info('watch.import_cleared', { reason })
      return
    }
    if (!isThere) {
      if (isOther) logger.warn('watch.import_missing', { importFolderPath, reason })
      return
    }
    try {
      watch = start(importFolderPath)
      logger.info('watch.import_fs_started', { importFolderPath, reason })
    } catch (error) {
      logger.error('watch.import_fs_start_failed', { importFolderPath, message: errorMessage(error) })
    }
  }

  return { arm, stop }
}
