import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { logger } from '../src/diagnostics/logger.ts'
import { errorMessage } from '../src/shared/errorMessage.ts'
import { type UpdateStatus, unavailableUpdateStatus } from '../src/shared/updateStatus.ts'
import type { ShellHost } from './host/shellHost.ts'

/** A Mac app stays open for days. */
export const CHECK_INTERVAL_MS = 4 * 60 * 60_000
/** Written by the packaging with the product's feed. Builds for a trial have none. */
const FEED_FILE = 'app-update.yml'

export interface AppUpdater {
  getStatus(): UpdateStatus
  /** Answers at once when no check may run now. */
  checkNow(): Promise<UpdateStatus>
  /** Quits, when an update is ready. */
  installNow(): void
  /** Checks now and then again and again. */
  start(): void
  stop(): void
}

type UpdatingHost = Pick<ShellHost, 'isPackaged' | 'resourcesFolder' | 'updateClient' | 'version'>

export function createAppUpdater(host: UpdatingHost): AppUpdater {
  const isUpdatable = host.isPackaged && existsSync(join(host.resourcesFolder, FEED_FILE))
  const client = isUpdatable ? host.updateClient() : null
  let status: UpdateStatus = client
    ? {
        state: 'idle',
        currentVersion: host.version,
        availableVersion: null,
        downloadPercent: null,
        error: null,
        checkedAt: null,
      }
    : unavailableUpdateStatus(host.version, host.isPackaged ? 'test-build' : 'not-packaged')
  let isChecking = false
  let timer: NodeJS.Timeout | undefined

  const change = (changes: Partial<UpdateStatus>) => {
    status = { ...status, ...changes }
  }
  const now = () => new Date().toISOString()

  client?.listen({
    checking: () => change({ state: 'checking', error: null }),
    available: (version) =>
      change({ state: 'downloading', availableVersion: version, downloadPercent: 0, error: null }),
    notAvailable: () =>
      change({
        state: 'up-to-date',
        availableVersion: null,
        downloadPercent: null,
        error: null,
        checkedAt: now(),
      }),
    progress: (percent) => change({ state: 'downloading', downloadPercent: Math.round(percent) }),
    downloaded(version) {
      change({
        state: 'ready',
        availableVersion: version,
        downloadPercent: 100,
        error: null,
        checkedAt: now(),
      })
      logger.info('shell.update_downloaded', { version })
    },
    failed(message) {
      change({ state: 'error', error: message, checkedAt: now() })
      logger.warn('shell.auto_update_error', { message })
    },
  })

  async function checkNow() {
    // What is on its way, or there, is never disturbed.
    if (!client || isChecking || status.state === 'downloading' || status.state === 'ready') return status
    isChecking = true
    try {
      await client.check()
    } catch (error) {
      const message = errorMessage(error)
      change({ state: 'error', error: message, checkedAt: now() })
      logger.warn('shell.auto_update_check_failed', { message })
    } finally {
      isChecking = false
    }
    return status
  }

  return {
    getStatus: () => status,
    checkNow,
    installNow() {
      if (status.state === 'ready') client?.quitAndInstall()
    },
    start() {
      if (!client) return
      checkNow()
      timer = setInterval(checkNow, CHECK_INTERVAL_MS).unref()
    },
    stop: () => clearInterval(timer),
  }
}
