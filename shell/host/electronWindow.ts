import { BrowserWindow, dialog, type Input } from 'electron'
import type { EditCommand, KeyPress, ShellWindow, WindowOptions } from './shellHost.ts'

/** Keeps a page that always crashes from keeping the Mac busy. */
const AFTER_CRASH_MS = 1000

/** Whether the user lets go what the page still holds: the question of a browser. */
async function mayLeave(window: BrowserWindow) {
  const { response } = await dialog.showMessageBox(window, {
    type: 'question',
    message: 'Leave app?',
    detail: 'Changes you made may not be saved.',
    buttons: ['Leave', 'Cancel'],
    cancelId: 1,
  })
  return response === 0
}

/** With ⌥ held a letter comes as the sign that it types, so then the place on the keyboard counts. */
const isKey = (wanted: KeyPress, { type, key, code, meta, control, shift, alt }: Input) =>
  type === 'keyDown' &&
  (key.toLowerCase() === wanted.key || (alt && code === `Key${wanted.key.toUpperCase()}`)) &&
  meta === wanted.command &&
  control === wanted.control &&
  shift === wanted.shift &&
  alt === wanted.option

export class ElectronWindow implements ShellWindow {
  readonly native: BrowserWindow
  /** The only one whose pages may listen. */
  #origin = ''

  constructor({ mayNavigate, ...looks }: WindowOptions) {
    this.native = new BrowserWindow({
      ...looks,
      webPreferences: { nodeIntegration: false, contextIsolation: true, sandbox: true },
    })
    const contents = this.native.webContents
    this.native.on('page-title-updated', (event) => event.preventDefault())
    contents.on('will-navigate', (event) => {
      if (!mayNavigate(event.url)) event.preventDefault()
    })
    contents.setWindowOpenHandler(({ url }) => {
      mayNavigate(url)
      return { action: 'deny' }
    })
    // Its user has no other way back to a page that crashed, or that the system ended for its memory.
    contents.on('render-process-gone', () => {
      setTimeout(() => this.isGone || contents.reload(), AFTER_CRASH_MS)
    })
    this.#limitPermissions()
    this.#askBeforeLeaving()
  }

  get isGone() {
    return this.native.isDestroyed()
  }

  async load(url: string) {
    this.#origin = new URL(url).origin
    await this.native.loadURL(url)
  }

  async run(script: string): Promise<unknown> {
    return this.native.webContents.executeJavaScript(script)
  }

  edit(command: EditCommand) {
    this.native.webContents[command]()
  }

  onKey(key: KeyPress, listener: () => void) {
    this.native.webContents.on('before-input-event', (event, input) => {
      if (!isKey(key, input)) return
      if (key.withheld) event.preventDefault()
      listener()
    })
  }

  onLoaded(listener: () => void) {
    this.native.webContents.on('did-finish-load', listener)
  }

  onClosed(listener: () => void) {
    this.native.on('closed', listener)
  }

  close() {
    this.native.close()
  }

  #limitPermissions() {
    const mayHave = (permission: string, asking: string) =>
      permission === 'media' && URL.canParse(asking) && new URL(asking).origin === this.#origin
    const { session } = this.native.webContents
    session.setPermissionCheckHandler((_, permission, origin) => mayHave(permission, origin))
    session.setPermissionRequestHandler((_, permission, answer, { requestingUrl }) =>
      answer(mayHave(permission, requestingUrl)),
    )
  }

  /** Left to itself, a window whose page holds unsaved work would stay without a word. */
  #askBeforeLeaving() {
    let isClosing = false
    this.native.on('close', () => {
      isClosing = true
    })
    this.native.webContents.on('will-prevent-unload', async () => {
      const wasClosing = isClosing
      isClosing = false
      if (wasClosing && (await mayLeave(this.native)) && !this.isGone) this.native.destroy()
    })
  }
}
