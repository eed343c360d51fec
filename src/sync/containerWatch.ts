import { watch } from 'node:fs'
import { sep } from 'node:path'
import { logger } from '../diagnostics/logger.ts'
import { errorMessage } from '../shared/errorMessage.ts'

/** A burst of files is one piece of news. */
const QUIET_MS = 3000

/** Requests are read in any pass, and a device's cursors are its own affair. */
const isNews = (path: string) =>
  /^(devices\/[^/]+\/(ops|checkpoint)|audio)\/|\/info\.json$|^manifest\.json$/.test(path)

type WatchFolder = (
  root: string,
  options: { persistent: boolean; recursive: boolean },
  onChange: (event: string, name: string | null) => void,
) => { on: (event: 'error', listener: (error: Error) => void) => unknown; close: () => void }

/** Watches the folder that the last pass read, and tells when other devices have written there. */
export function createContainerWatch(onNews: () => void, watchFolder: WatchFolder = watch) {
  let watched: { root: string; close: () => void } | null = null
  let quietPeriod: NodeJS.Timeout | undefined

  function stop() {
    clearTimeout(quietPeriod)
    watched?.close()
    watched = null
  }

  function start(root: string) {
    const watcher = watchFolder(root, { persistent: false, recursive: true }, (_event, name) => {
      if (name !== null && !isNews(name.replaceAll(sep, '/'))) return
      clearTimeout(quietPeriod)
      quietPeriod = setTimeout(onNews, QUIET_MS).unref()
    })
    watcher.on('error', (error) =>
      logger.error('sync.container_watch_error', { message: errorMessage(error) }),
    )
    return { root, close: () => watcher.close() }
  }

  /** The watch lives on while the folder is the same. Null: there is none. */
  function follow(root: string | null) {
    if (watched && watched.root === root) return
    stop()
    if (root === null) return
    try {
      watched = start(root)
      logger.info('sync.container_watch_started', { root })
    } catch (error) {
      logger.warn('sync.container_watch_failed', { root, message: errorMessage(error) })
    }
  }

  return { follow, stop }
}
