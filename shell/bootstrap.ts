import { APP_DISPLAY_NAME, currentProduct } from '../src/app/product.ts'
import { loadProFeaturesIfPro } from '../src/app/proFeatures.ts'
import { resolvedICloudContainer } from '../src/container/place.ts'
import { logger } from '../src/diagnostics/logger.ts'
import { WORKBENCH_HOME } from '../src/filesystem/paths.ts'
import { clearAbandonedFolders } from '../src/filesystem/tempFolder.ts'
import { keepResumingModelDownloads } from '../src/runtime/resumeModelDownloads.ts'
import { setSyncRunner } from '../src/sync/syncCoordinator.ts'
import { SYNC_WORKER_ICLOUD_ENV } from '../src/sync/syncWorkerProtocol.ts'
import { createUtilityProcessSyncRunner } from '../src/sync/utilitySyncRunner.ts'
import { installTitleProcessBackend } from '../src/title/installTitleProcess.ts'
import { downloadLocalTitleModel } from '../src/title/titleModelFile.ts'
import { startWatcherAtLaunch } from '../src/watch/appWatcher.ts'
import { startApiOnStablePort } from './apiPort.ts'
import { takeDailySnapshots } from './dailySnapshots.ts'
import type { DesktopApp } from './desktopApp.ts'
import { createHostHooks } from './hostHooks.ts'
import { followICloudContainer } from './icloud.ts'
import { createAppUpdater } from './updater.ts'
import { createWindow } from './window.ts'

function installHelperProcesses(app: DesktopApp) {
  const fork = (module: URL, task: string, env: NodeJS.ProcessEnv = {}) =>
    app.host.forkHelper(module, { name: `${APP_DISPLAY_NAME} ${task}`, env: { ...process.env, ...env } })

  const syncWorker = new URL('../src/sync/syncWorker.js', import.meta.url)
  app.syncRunner = createUtilityProcessSyncRunner({
    // The container may have been found only after the start.
    fork: () => fork(syncWorker, 'Sync', { [SYNC_WORKER_ICLOUD_ENV]: resolvedICloudContainer() ?? '' }),
  })
  setSyncRunner(app.syncRunner)
  installTitleProcessBackend((module) => fork(module, 'Titles'))
}

/** The page asks for the library first of all, and finds it ready: it takes as long to make as the window to open. */
const prepareLibrary = (port: number) =>
  fetch(`http://127.0.0.1:${port}/api/recordings`, { method: 'HEAD' }).catch(() => {})

/** Brings everything up, each part once what it needs is there. */
export async function bootstrap(app: DesktopApp) {
  const { host } = app
  const pro = await loadProFeaturesIfPro()
  const updater = createAppUpdater(host)
  app.updater = updater
  installHelperProcesses(app)
  // Before the server looks for recordings there.
  await followICloudContainer(app)
  const server = await startApiOnStablePort(host.dataFolder(), createHostHooks(app, updater))
  app.server = server
  logger.info('shell.api_started', {
    port: server.port,
    product: currentProduct().id,
    home: WORKBENCH_HOME,
    userData: host.dataFolder(),
    pro,
  })
  // Before the window, which then shows at once that they go on.
  keepResumingModelDownloads(downloadLocalTitleModel)
  const opened = createWindow(app)
  // Both read the whole library, which would keep the window from opening.
  startWatcherAtLaunch(app)
  prepareLibrary(server.port)
  await opened
  updater.start()
  takeDailySnapshots(app)
  clearAbandonedFolders()
}
