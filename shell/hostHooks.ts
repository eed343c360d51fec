import type { ApiHostHooks } from '../src/api/hostHooks.ts'
import { hostPlatform, isMac } from '../src/runtime/hostPlatform.ts'
import { pauseWatcher, startWatcherAfterSetup } from '../src/watch/appWatcher.ts'
import type { DesktopApp } from './desktopApp.ts'
import { installAppMenu } from './menu.ts'
import type { AppUpdater } from './updater.ts'

const liveWindow = ({ window }: DesktopApp) => (window?.isGone ? null : window)

/** The window is a page: whatever it wants of the desktop, it asks the server for. */
export const createHostHooks = (app: DesktopApp, updater: AppUpdater): Required<ApiHostHooks> => ({
  // Never waits for the user's choice, for which the page's request would have to wait, too.
  async shareHandler(filePath, text) {
    if (!isMac()) throw new Error('Native share is only available on macOS')
    const window = liveWindow(app)
    if (!window) throw new Error('No window available to present the share sheet')
    app.host.showShareSheet(window, { filePath, text: text ?? null })
  },
  copyToClipboard: (text) => app.host.copyText(text),
  revealFile: (path) => app.host.revealFile(path),
  pickFolder: (question) => app.host.pickFolder(liveWindow(app), question),
  getAppInfo: () => ({ version: app.host.version, platform: hostPlatform() }),
  getUpdateStatus: updater.getStatus,
  checkForUpdate: updater.checkNow,
  installUpdate: updater.installNow,
  pauseBackgroundWork: () => pauseWatcher(app),
  onFirstUseComplete() {
    installAppMenu(app)
    startWatcherAfterSetup(app)
  },
  microphoneStatus: () => app.host.microphoneStatus(),
  requestMicrophone: () => app.host.askForMicrophone(),
  wakeWatcher: (reason) => app.watcher?.wake(reason),
  quitApp: () => app.host.requestQuit(),
})
