import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { readBuildInfo } from '../src/app/buildInfo.ts'
import { APP_DISPLAY_NAME, currentProduct } from '../src/app/product.ts'
import { logger, logToFile } from '../src/diagnostics/logger.ts'
import { WORKBENCH_LOGS_DIR } from '../src/filesystem/paths.ts'
import { shownMessage } from '../src/filesystem/shownMessage.ts'
import { isMac } from '../src/runtime/hostPlatform.ts'
import { errorMessage } from '../src/shared/errorMessage.ts'
import { bootstrap } from './bootstrap.ts'
import { claimDataFolder } from './claimDataFolder.ts'
import { createDesktopApp } from './desktopApp.ts'
import type { ShellHost } from './host/shellHost.ts'
import { installAppMenu } from './menu.ts'
import { quitInOrder } from './quit.ts'
import { createWindow } from './window.ts'

/** A packaged app has its icon from its bundle. */
function showOwnDockIcon(host: ShellHost) {
  const icon = currentProduct().id === 'pro' ? 'icon-pro.png' : 'icon.png'
  const path = join(host.appFolder, 'build', 'app-icon', icon)
  if (isMac() && !host.isPackaged && existsSync(path)) host.setDockIcon(path)
}

function tellOfStart({ version, isPackaged }: ShellHost, logFile: string | null) {
  const { commit, dirty } = readBuildInfo()
  const { id: product, appId } = currentProduct()
  logger.info('app.started', { version, commit, dirty, product, appId, packaged: isPackaged, logFile })
}

/** Runs the app from here to its end, which comes at once when something has failed before. */
export async function startApp(host: ShellHost, failure?: unknown) {
  const app = createDesktopApp(host)
  host.onAllWindowsClosed(() => {
    // On a Mac the app goes on without a window, and so does its work.
    if (!isMac() && !app.isQuitting) host.requestQuit()
  })
  host.onActivate(() => {
    if (!app.window && app.server && !app.isQuitting) createWindow(app)
  })
  quitInOrder(app)
  await host.whenReady()
  try {
    showOwnDockIcon(host)
    const logFile = logToFile(WORKBENCH_LOGS_DIR)
    if (!(await claimDataFolder(host.dataFolder()))) {
      logger.warn('shell.already_running', { userData: host.dataFolder() })
      // At once: an orderly quit would delete the share folder, which the running app uses.
      return host.exit(0)
    }
    installAppMenu(app)
    tellOfStart(host, logFile)
    if (isMac()) {
      const { version } = host
      host.setAboutPanel({ applicationName: APP_DISPLAY_NAME, applicationVersion: version, version })
    }
    if (failure) throw failure
    await bootstrap(app)
  } catch (error) {
    logger.error('shell.bootstrap_failed', { message: errorMessage(error) })
    // No failure: the user quit while the app was starting.
    if (app.isQuitting) return
    host.showFailure(`${APP_DISPLAY_NAME} couldn’t start`, shownMessage(error))
    app.exitCode = 1
    host.requestQuit()
  }
}
