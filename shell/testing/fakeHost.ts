import { EventEmitter } from 'node:events'
import { join } from 'node:path'
import type {
  EditCommand,
  KeyPress,
  MenuBar,
  ShellHost,
  ShellWindow,
  WindowOptions,
} from '../host/shellHost.ts'

/** A window without a page. It notes what it's asked for, and does nothing by itself. */
export class FakeWindow implements ShellWindow {
  readonly options: WindowOptions
  isGone = false
  readonly loads: string[] = []
  readonly scripts: string[] = []
  readonly edits: EditCommand[] = []
  /** What the page answers, and whether it can be loaded. */
  answer: unknown = undefined
  loadError: Error | null = null
  /** A page that holds unsaved work stays. */
  staysOpen = false
  readonly #keys: [KeyPress, () => void][] = []
  readonly #events = new EventEmitter<{ loaded: []; closed: [] }>()

  constructor(options: WindowOptions) {
    this.options = options
  }

  async load(url: string) {
    this.loads.push(url)
    if (this.loadError) throw this.loadError
    this.#events.emit('loaded')
  }
  async run(script: string) {
    this.scripts.push(script)
    return this.answer
  }
  edit(command: EditCommand) {
    this.edits.push(command)
  }
  onKey(key: KeyPress, listener: () => void) {
    this.#keys.push([key, listener])
  }
  onLoaded(listener: () => void) {
    this.#events.on('loaded', listener)
  }
  onClosed(listener: () => void) {
    this.#events.on('closed', listener)
  }
  close() {
    if (this.staysOpen || this.isGone) return
    this.isGone = true
    this.#events.emit('closed')
  }

  /** As `⇧⌥v` with ⌘. Answers whether the page gets the key, too. */
  press(keys: string) {
    const wanted = { key: keys.at(-1), shift: keys.includes('⇧'), option: keys.includes('⌥') }
    const pressed = this.#keys.filter(([key]) =>
      Object.entries({ ...wanted, command: true, control: false }).every(
        ([name, value]) => key[name as keyof KeyPress] === value,
      ),
    )
    for (const [, listener] of pressed) listener()
    return !pressed.some(([{ withheld }]) => withheld)
  }
}

type Events = { allClosed: []; activate: []; quit: [hold: () => void] }

/** A desktop that only notes what it's asked for. */
export function createFakeHost(dataFolder: string, facts: Partial<ShellHost> = {}) {
  const events = new EventEmitter<Events>()
  const windows: FakeWindow[] = []
  const menus: MenuBar[] = []
  const opened: string[] = []
  const failures: string[] = []
  const exits: (number | 'let through')[] = []
  let folder = dataFolder
  const host: ShellHost = {
    isPackaged: false,
    version: '1.2.3',
    appFolder: join(dataFolder, 'app'),
    resourcesFolder: join(dataFolder, 'resources'),
    applicationSupportFolder: join(dataFolder, 'support'),
    hasSwitch: () => false,
    setName() {},
    dataFolder: () => folder,
    setDataFolder(path) {
      folder = path
    },
    setDockIcon() {},
    setAboutPanel() {},
    whenReady: async () => {},
    onAllWindowsClosed: (listener) => void events.on('allClosed', listener),
    onActivate: (listener) => void events.on('activate', listener),
    onQuitRequest: (listener) => void events.on('quit', listener),
    requestQuit() {
      let isHeld = false
      events.emit('quit', () => {
        isHeld = true
      })
      if (!isHeld) exits.push('let through')
    },
    showFailure: (...words) => void failures.push(words.join(': ')),
    exit: (code) => void exits.push(code),
    openWindow(options) {
      const window = new FakeWindow(options)
      window.onClosed(() => events.emit('allClosed'))
      windows.push(window)
      return window
    },
    openOutside: (url) => void opened.push(url),
    showMenuBar: (menu) => void menus.push(menu),
    showShareSheet() {},
    copyText() {},
    revealFile() {},
    pickFolder: async () => null,
    microphoneStatus: () => 'unknown',
    askForMicrophone: async () => true,
    forkHelper() {
      throw new Error('No helper process is started here')
    },
    updateClient: () => null,
    startCrashReports: async () => () => {},
    ...facts,
  }
  return { host, windows, menus, opened, failures, exits, activate: () => events.emit('activate') }
}
