import type { CrashReport, CrashReportOptions } from '../../src/diagnostics/crashReportClient.ts'
import type { HelperProcess } from '../../src/runtime/forkHelper.ts'
import type { MicrophoneStatus } from '../../src/shared/microphoneStatus.ts'

/**
 * All that the app asks of the desktop it runs on. Electron answers on a Mac; elsewhere the same main process runs in plain
 * Node and shows its window in Chromium.
 */
export interface ShellHost {
  /** An app that was built and installed, rather than a checkout. */
  readonly isPackaged: boolean
  readonly version: string
  /** Where the app's own `package.json` lies. */
  readonly appFolder: string
  readonly resourcesFolder: string
  /** The user's folder for all programs' data. */
  readonly applicationSupportFolder: string
  hasSwitch(name: string): boolean

  /** What menus, the dock and privacy questions call the app. */
  setName(name: string): void
  /** Where the page's stored data lies, and the port it belongs to. */
  dataFolder(): string
  setDataFolder(path: string): void
  setDockIcon(path: string): void
  setAboutPanel(panel: AboutPanel): void

  whenReady(): Promise<void>
  onAllWindowsClosed(listener: () => void): void
  /** A click on the dock icon. */
  onActivate(listener: () => void): void
  /** Asked each time the app is to quit. `hold` keeps it running for now. */
  onQuitRequest(listener: (hold: () => void) => void): void
  requestQuit(): void
  /** Tells in a box of its own why the app can't go on, and comes back once that's read. */
  showFailure(title: string, reason: string): void
  /** Ends the process without another quit request. */
  exit(code: number): void

  openWindow(options: WindowOptions): ShellWindow
  /** Hands an address to the system: the browser, the mail program, System Settings. */
  openOutside(url: string): void
  showMenuBar(menu: MenuBar): void
  /** Comes back as soon as the sheet is up. */
  showShareSheet(window: ShellWindow, item: { filePath: string | null; text: string | null }): void
  copyText(text: string): void
  revealFile(path: string): void
  /** Null when the user cancels. */
  pickFolder(window: ShellWindow | null, options: FolderQuestion): Promise<string | null>
  microphoneStatus(): MicrophoneStatus
  /** Resolves whether the app may listen. */
  askForMicrophone(): Promise<boolean>

  /** Starts a module of the app in a process of its own. */
  forkHelper(module: URL, options: { name: string; env: NodeJS.ProcessEnv }): HelperProcess
  /** Null where nothing can be updated. */
  updateClient(): UpdateClient | null
  /** Answers how to hand in a report of the app's own. */
  startCrashReports(options: CrashReportOptions): Promise<(report: CrashReport) => void>
}

export interface AboutPanel {
  applicationName: string
  applicationVersion: string
  version: string
}

export interface FolderQuestion {
  title: string
  defaultPath?: string
}

export interface WindowOptions {
  title: string
  width: number
  height: number
  minWidth: number
  minHeight: number
  backgroundColor: string
  /** Where a link or a script leads: true lets the window go there. New windows are never opened. */
  mayNavigate: (url: string) => boolean
}

export interface ShellWindow {
  readonly isGone: boolean
  /** Pages of this address are the only ones that may listen to the microphone. Rejects when there is none. */
  load(url: string): Promise<void>
  /** Runs a script in the page. Rejects when there is no page to answer. */
  run(script: string): Promise<unknown>
  edit(command: EditCommand): void
  /** Watches a key before the page gets it. Letters are compared without regard to case, modifiers exactly. */
  onKey(key: KeyPress, listener: () => void): void
  /** After every load and reload. */
  onLoaded(listener: () => void): void
  onClosed(listener: () => void): void
  /** Asks the page to leave, as a click on the close button does; a page that holds unsaved work may stay. */
  close(): void
}

export type EditCommand = 'cut' | 'copy' | 'paste' | 'pasteAndMatchStyle' | 'selectAll' | 'undo' | 'redo'

export interface KeyPress {
  key: string
  command: boolean
  control: boolean
  shift: boolean
  option: boolean
  /** Neither the page nor the system gets it. */
  withheld: boolean
}

/** One menu, named for the app. */
export interface MenuBar {
  title: string
  items: readonly MenuItem[]
}

export type MenuItem =
  | { kind: 'separator' }
  /** The system's own, with its own shortcut. */
  | { kind: 'quit'; label: string }
  | { kind: 'action'; id: string; label: string; shortcut?: string; choose: () => void }

/** Downloads by itself what it finds, and installs on quit. */
export interface UpdateClient {
  listen(events: UpdateEvents): void
  check(): Promise<unknown>
  quitAndInstall(): void
}

export interface UpdateEvents {
  checking: () => void
  available: (version: string) => void
  notAvailable: () => void
  progress: (percent: number) => void
  downloaded: (version: string) => void
  failed: (message: string) => void
}
