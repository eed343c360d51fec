/*
 * Builds one `electron` object from small classes and stubs, then makes both `require` and
 * `import` hand out that same object. Everything is set up while the module loads, and the order
 * matters: the object must be complete before its names are listed for the import side. Windows
 * and the app are event emitters, and utility processes are real Node child processes behind
 * Electron's interface.
 */
import { fork } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { statSync } from 'node:fs'
import Module, { register } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

// Loaded before the app's main process, it makes plain Node an Electron on a Mac: what the app asks of it is answered here,
// and told on the console. There is no window, only the address that it would show.

process.env.PELLUCRANE_PLATFORM = 'darwin'
Object.defineProperty(process.versions, 'electron', { value: '42.0.0', enumerable: true })
Object.defineProperty(process, 'type', { value: 'browser' })
/**
 * '/x/Contents/Resources/app/main.js' gives '/x/Contents/Resources'. Without a match `bundle` is
 * undefined, and the app counts as not packaged.
 */
const [, bundle] = /^(.*\/Contents\/Resources)\/app\//.exec(process.argv[1]) ?? []
process.resourcesPath = bundle ?? join(process.cwd(), 'resources')

const tell = (...words) => console.log('[electron]', ...words)
const paths = { appData: process.env.STAND_IN_STATE, temp: tmpdir(), exe: process.execPath }

class App extends EventEmitter {
  isPackaged = bundle !== undefined
  commandLine = { getSwitchValue: () => '', hasSwitch: () => false, appendSwitch() {} }
  dock = { setIcon() {} }
  getVersion = () => '0.1.0'
  getAppPath = () => (bundle ? join(bundle, 'app') : process.cwd())
  getName = () => this.name
  /**
   * A name that isn't set, such as 'userData', becomes a folder of that name inside appData.
   */
  getPath = (name) => paths[name] ?? join(paths.appData, name)
  setAboutPanelOptions() {}
  setName(name) {
    this.name = name
  }
  setPath(name, path) {
    // It takes no folder that isn't there.
    statSync(path)
    paths[name] = path
  }
  async whenReady() {}
  /**
   * `emit` runs listeners synchronously, so `preventDefault` counts only if called before a
   * listener's first await. A held quit leaves the process running until `quit` or `exit` is
   * called again.
   */
  quit() {
    let isHeld = false
    this.emit('before-quit', {
      preventDefault() {
        isHeld = true
      },
    })
    if (!isHeld) this.exit(0)
  }
  exit(code) {
    this.emit('quit', {}, code)
    process.exit(code)
  }
}

class WebContents extends EventEmitter {
  session = { setPermissionCheckHandler() {}, setPermissionRequestHandler() {} }
  setWindowOpenHandler() {}
  executeJavaScript = async () => true
}

class BrowserWindow extends EventEmitter {
  webContents = new WebContents()
  isDestroyed = () => this.isGone === true
  async loadURL(url) {
    tell('shows', url)
    this.webContents.emit('did-finish-load')
  }
  close() {
    this.emit('close', {})
    this.destroy()
  }
  destroy() {
    // Set before the event, so that listeners already find the window destroyed.
    this.isGone = true
    this.emit('closed')
  }
}

function forkUtility(module, args, { env }) {
  // Advanced serialization carries typed arrays and Maps, which JSON would lose.
  const child = fork(module, args, { env, serialization: 'advanced' })
  const utility = Object.assign(new EventEmitter(), {
    pid: child.pid,
    postMessage: (message) => child.send(message),
    kill: () => child.kill(),
  })
  child.on('message', (message) => utility.emit('message', message))
  child.on('exit', (code) => {
    utility.pid = undefined
    utility.emit('exit', code)
  })
  // Deferred so that the caller can attach its listeners to the returned object first.
  setImmediate(() => utility.emit('spawn'))
  return utility
}

const app = new App()
process.on('SIGTERM', () => app.quit())

const electron = {
  app,
  BrowserWindow,
  Menu: { setApplicationMenu() {}, buildFromTemplate: (template) => template },
  ShareMenu: class {},
  dialog: { showErrorBox: (title, reason) => tell(title, reason) },
  clipboard: {},
  shell: {},
  systemPreferences: { getMediaAccessStatus: () => 'granted', askForMediaAccess: async () => true },
  utilityProcess: { fork: forkUtility },
}
// Packages name these as soon as they load, and use none of them where no failure is reported.
for (const name of [
  'autoUpdater',
  'crashReporter',
  'ipcMain',
  'nativeTheme',
  'net',
  'Notification',
  'powerMonitor',
  'protocol',
  'screen',
  'session',
  'webContents',
]) {
  electron[name] = new EventEmitter()
}
globalThis.electron = electron

/**
 * This covers `require`; the hook registered below covers `import`.
 */
const load = Module._load
Module._load = (request, ...rest) => (request === 'electron' ? electron : load(request, ...rest))
/**
 * An ES module's exports are fixed in its text, so a member added to `electron` after this can't
 * be imported by name.
 */
const names = Object.keys(electron).join(', ')
const module = `data:text/javascript,export const { ${names} } = globalThis.electron; export default globalThis.electron`
/**
 * Registered hooks run on a thread of their own and can't reach `electron`. They only redirect to
 * a module text, which reads the global when the main thread evaluates it.
 */
const hooks = `export const resolve = (name, context, next) =>
  name === 'electron' ? { url: ${JSON.stringify(module)}, shortCircuit: true } : next(name, context)`
register(`data:text/javascript,${encodeURIComponent(hooks)}`)
