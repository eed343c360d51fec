import electronUpdater from 'electron-updater'
import type { UpdateClient } from './shellHost.ts'

/** Where it looks is written beside the app by the packaging. */
export function updateClient(): UpdateClient {
  const { autoUpdater } = electronUpdater
  autoUpdater.autoDownload = true
  autoUpdater.autoInstallOnAppQuit = true
  // What it does is logged by whoever listens.
  autoUpdater.logger = null
  return {
    listen(events) {
      autoUpdater.on('checking-for-update', events.checking)
      autoUpdater.on('update-available', ({ version }) => events.available(version))
      autoUpdater.on('update-not-available', events.notAvailable)
      autoUpdater.on('download-progress', ({ percent }) => events.progress(percent))
      autoUpdater.on('update-downloaded', ({ version }) => events.downloaded(version))
      autoUpdater.on('error', ({ message }) => events.failed(message))
    },
    async check() {
      const found = await autoUpdater.checkForUpdates()
      // A download that fails is told as an event, too.
      found?.downloadPromise?.catch(() => {})
    },
    quitAndInstall: () => autoUpdater.quitAndInstall(),
  }
}
