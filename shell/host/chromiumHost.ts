/*
 * Implements the shell's host on plain Node, with a separate Chromium for each window and Linux
 * desktop commands for folders and links. Windows share one promised display and one data folder,
 * and report back through a local emitter that carries two events: all windows closed, and a
 * request to quit. Quitting goes through `requestQuit`, which a listener can hold, and then
 * `exit`, which ends the browsers first. What only a Mac offers does nothing here, apart from the
 * share sheet, which throws.
 */
import { spawn } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { appVersion } from '../../src/app/buildInfo.ts'
import { repoRoot } from '../../src/filesystem/repoRoot.ts'
import { forkHelper } from '../../src/runtime/forkHelper.ts'
import { runChild } from '../../src/runtime/runChild.ts'
import { hasDisplay, openDisplay } from './chromiumDisplay.ts'
import { ChromiumWindow } from './chromiumWindow.ts'
import type { FolderQuestion, ShellHost, ShellWindow, WindowOptions } from './shellHost.ts'

const DATA_FOLDER_SWITCH = '--user-data-dir'

/** The app's own switches go on to Chromium, as they do in Electron: a fake microphone, a port for whoever wants to look in. */
const switches = process.argv.slice(2).filter((argument) => argument.startsWith('--'))

/**
 * `--user-data-dir=/tmp/a` gives `/tmp/a`. The first such switch counts.
 */
const namedDataFolder = switches
  .find((argument) => argument.startsWith(`${DATA_FOLDER_SWITCH}=`))
  ?.slice(DATA_FOLDER_SWITCH.length + 1)

/** The desktop of a machine that is no Mac: this process is plain Node, and the window is Chromium's. */
export function chromiumHost(): ShellHost {
  const appFolder = repoRoot(import.meta.url)
  const applicationSupportFolder = join(homedir(), 'Library', 'Application Support')
  const events = new EventEmitter<{ allClosed: []; quit: [hold: () => void] }>()
  const windows = new Set<ChromiumWindow>()
  // It opens while the app still loads.
  const display = openDisplay()
  // Told by the window.
  display.catch(() => {})
  let dataFolder = namedDataFolder ?? join(applicationSupportFolder, 'pellucrane')

  // Waits for each browser to end, so that what the pages stored is written before the process
  // goes.
  async function exit(code: number) {
    await Promise.all(Array.from(windows, (window) => window.end()))
    process.exit(code)
  }

  // Listeners run during `emit`, so a hold counts only if it is called before the listener
  // returns. After a hold nothing here ends the app until `exit` or another request comes.
  function requestQuit() {
    let isHeld = false
    events.emit('quit', () => {
      isHeld = true
    })
    if (!isHeld) exit(0)
  }

  // Reads the data folder now, so `setDataFolder` has to come before the first window. With
  // `/tmp/a` the browser's profile is `/tmp/a/chromium`, and the app's own data folder switch is
  // left out in favour of that one.
  function openWindow(options: WindowOptions): ShellWindow {
    const profile = `${DATA_FOLDER_SWITCH}=${join(dataFolder, 'chromium')}`
    const others = switches.filter((argument) => !argument.startsWith(DATA_FOLDER_SWITCH))
    const window = new ChromiumWindow(options, [...others, profile], display)
    windows.add(window)
    window.onClosed(() => {
      // Windows stay in the set after closing. The one that closes has already set `isGone` by
      // now, so it counts as well.
      if (Array.from(windows).every(({ isGone }) => isGone)) events.emit('allClosed')
    })
    return window
  }

  // A listener also turns off Node's own ending on these signals, which gives a hold its chance.
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, requestQuit)

  return {
    isPackaged: false,
    version: appVersion(),
    appFolder,
    resourcesFolder: join(appFolder, 'resources'),
    applicationSupportFolder,
    // Matches both `--name` and `--name=value`.
    hasSwitch: (name) => switches.some((argument) => argument.split('=')[0] === `--${name}`),

    setName() {},
    dataFolder: () => dataFolder,
    setDataFolder(path) {
      dataFolder = path
    },
    setDockIcon() {},
    setAboutPanel() {},

    whenReady: async () => {},
    onAllWindowsClosed: (listener) => void events.on('allClosed', listener),
    onActivate() {},
    onQuitRequest: (listener) => void events.on('quit', listener),
    requestQuit,
    showFailure: (title, reason) => console.error(`${title}: ${reason}`),
    exit,

    openWindow,
    openOutside,
    showMenuBar() {},
    showShareSheet() {
      throw new Error('Native share is only available on macOS')
    },
    copyText(text) {
      const write = `navigator.clipboard.writeText(${JSON.stringify(text)})`
      // The clipboard is reached through the pages. A window that is gone rejects, and that is
      // ignored.
      for (const window of windows) window.run(write).catch(() => {})
    },
    revealFile: (path) => openOutside(dirname(path)),
    pickFolder: (_, question) => pickFolder(question),
    microphoneStatus: () => 'unknown',
    askForMicrophone: async () => true,

    forkHelper: (module, { env }) => forkHelper(module, env),
    updateClient: () => null,
    startCrashReports: async () => () => {},
  }
}

/** Nobody sees what opens on a machine without a display. */
function openOutside(address: string) {
  const say = () => console.log(`To be opened outside the app: ${address}`)
  if (!hasDisplay()) return say()
  // Where `xdg-open` is missing, the address is printed instead. Without a listener that error
  // would end the process.
  spawn('xdg-open', [address], { stdio: 'ignore', detached: true }).on('error', say).unref()
}

async function pickFolder({ title, defaultPath }: FolderQuestion) {
  // The slash at the end makes the dialog open inside the folder instead of selecting it in its
  // parent.
  const start = defaultPath === undefined ? [] : [`--filename=${join(defaultPath, '/')}`]
  const answer = await runChild('zenity', ['--file-selection', '--directory', `--title=${title}`, ...start])
  // Cancelling ends with another code and gives null. The path comes with a line break, which is
  // cut off.
  return answer.code === 0 ? answer.stdout.toString('utf8').trimEnd() : null
}
