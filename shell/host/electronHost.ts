import { existsSync, mkdirSync, renameSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { app, clipboard, dialog, ShareMenu, shell, systemPreferences } from 'electron'
import { forkHelper } from './electronHelper.ts'
import { showMenuBar } from './electronMenu.ts'
import { updateClient } from './electronUpdates.ts'
import { ElectronWindow } from './electronWindow.ts'
import type { ShellHost, ShellWindow } from './shellHost.ts'

const nativeWindow = (window: ShellWindow | null) =>
  window instanceof ElectronWindow ? window.native : undefined

/** What the page remembers, typed words that still wait to be saved among it. */
const PAGE_STORAGE = 'Local Storage'

/** A Mac's disk takes the browser's `Cache` for the library's `cache`, so what the browser keeps has a folder of its own. */
function setDataFolder(path: string) {
  const browserData = join(path, 'chromium')
  // Electron takes no folder that isn't there yet.
  mkdirSync(browserData, { recursive: true })
  // Earlier versions had it beside the library.
  const [earlier, now] = [join(path, PAGE_STORAGE), join(browserData, PAGE_STORAGE)]
  if (existsSync(earlier) && !existsSync(now)) renameSync(earlier, now)
  app.setPath('userData', path)
  app.setPath('sessionData', browserData)
}

export function electronHost(): ShellHost {
  const namedDataFolder = app.commandLine.getSwitchValue('user-data-dir')
  if (namedDataFolder) setDataFolder(resolve(namedDataFolder))
  return {
    isPackaged: app.isPackaged,
    version: app.getVersion(),
    appFolder: app.getAppPath(),
    resourcesFolder: process.resourcesPath,
    applicationSupportFolder: app.getPath('appData'),
    hasSwitch: (name) => app.commandLine.hasSwitch(name),

    setName: (name) => app.setName(name),
    dataFolder: () => app.getPath('userData'),
    setDataFolder,
    setDockIcon: (path) => app.dock?.setIcon(path),
    setAboutPanel: (panel) => app.setAboutPanelOptions(panel),

    whenReady: () => app.whenReady(),
    onAllWindowsClosed: (listener) => void app.on('window-all-closed', listener),
    onActivate: (listener) => void app.on('activate', listener),
    onQuitRequest: (listener) =>
      void app.on('before-quit', (event) => listener(() => event.preventDefault())),
    requestQuit: () => app.quit(),
    showFailure: (title, reason) => dialog.showErrorBox(title, reason),
    exit: (code) => app.exit(code),

    openWindow: (options) => new ElectronWindow(options),
    openOutside: (url) => void shell.openExternal(url).catch(() => {}),
    showMenuBar,
    showShareSheet(window, { filePath, text }) {
      const menu = new ShareMenu({
        ...(text !== null && { texts: [text] }),
        ...(filePath !== null && { filePaths: [filePath] }),
      })
      const over = nativeWindow(window)
      menu.popup(over && { window: over })
    },
    copyText: (text) => clipboard.writeText(text),
    revealFile: (path) => shell.showItemInFolder(path),
    async pickFolder(window, question) {
      const properties = ['openDirectory' as const, 'createDirectory' as const]
      // A Mac's panel shows no title, but this line.
      const options = { ...question, message: question.title, properties }
      const over = nativeWindow(window)
      const { filePaths } = await (over
        ? dialog.showOpenDialog(over, options)
        : dialog.showOpenDialog(options))
      return filePaths[0] ?? null
    },
    microphoneStatus: () => systemPreferences.getMediaAccessStatus('microphone'),
    askForMicrophone: () => systemPreferences.askForMediaAccess('microphone'),

    forkHelper,
    updateClient,
    // Loaded with the app, the client would keep the window of everyone waiting, and few builds have an address for it.
    startCrashReports: async (options) =>
      (await import('./electronCrashReports.ts')).startCrashReports(options),
  }
}
