import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import type { Readable, Writable } from 'node:stream'
import { chromiumPath } from './chromiumPath.ts'
import { ChromiumPipe } from './chromiumPipe.ts'

const FLAGS = [
  '--remote-debugging-pipe',
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--password-store=basic',
  // The app tells nobody what its user does; nor does its window.
  '--disable-background-networking',
  '--disable-component-update',
  '--autoplay-policy=no-user-gesture-required',
]
/** Root has no sandbox. The second flag keeps Chromium from warning of the first. */
const ROOT_FLAGS = ['--no-sandbox', '--test-type']

const GOODBYE_MS = 2000

export interface ChromiumProcess {
  pipe: ChromiumPipe
  /** Settles when it has ended, or couldn't start. */
  gone: Promise<unknown>
  /** Lets it write down what the page stored. */
  end(): Promise<void>
}

/** A Chromium of our own beside the user's. It ends with this process, however that ends. */
export async function startChromium(
  flags: readonly string[],
  display: Promise<NodeJS.ProcessEnv>,
): Promise<ChromiumProcess> {
  const isRoot = process.getuid?.() === 0
  const env = await display
  const child: ChildProcess = spawn(chromiumPath(), [...FLAGS, ...(isRoot ? ROOT_FLAGS : []), ...flags], {
    env,
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    // A Ctrl-C is for the app, which lets the page leave first.
    detached: true,
  })
  const pipe = new ChromiumPipe(child.stdio[3] as Writable, child.stdio[4] as Readable)
  const gone = once(child, 'exit').then(
    () => pipe.end(new Error('The window is closed')),
    (error) => pipe.end(error),
  )
  const end = async () => {
    pipe.send('Browser.close').catch(() => {})
    const timer = setTimeout(() => child.kill('SIGKILL'), GOODBYE_MS)
    await gone
    clearTimeout(timer)
  }
  return { pipe, gone, end }
}
