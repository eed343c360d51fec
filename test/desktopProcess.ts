import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { chromium, type Page } from 'playwright'
import { CHECKOUT } from './serverProcess.ts'

const DESKTOP_MAIN = join(CHECKOUT, 'dist', 'shell', 'main.js')

interface DesktopOptions {
  home: string
  env?: NodeJS.ProcessEnv
  /** For Chromium. */
  switches?: readonly string[]
  /** A main process that isn't the app's. */
  main?: string
}

async function watchPage(app: ChildProcess, watchedAt: string): Promise<Page> {
  // The file is there a moment before what stands in it.
  while (!existsSync(watchedAt) || !readFileSync(watchedAt, 'utf8')) {
    if (app.exitCode !== null) throw new Error('The app ended before it had a window')
    await setTimeout(10)
  }
  const [port] = readFileSync(watchedAt, 'utf8').split('\n')
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  const [context] = browser.contexts()
  if (!context) throw new Error('The app has no window')
  // Chromium can be watched a moment before its window is there.
  return context.pages()[0] ?? context.waitForEvent('page')
}

/** Runs the built desktop app, where there is no Mac, as a process of its own. The page is the one in its window. */
export function startDesktopProcess({ home, env, switches = [], main = DESKTOP_MAIN }: DesktopOptions) {
  const dataFolder = join(home, 'window')
  // Chromium writes there at which port it can be watched.
  const watchedAt = join(dataFolder, 'chromium', 'DevToolsActivePort')
  rmSync(watchedAt, { force: true })
  const app = spawn(
    process.execPath,
    [main, `--user-data-dir=${dataFolder}`, '--remote-debugging-port=0', ...switches],
    { env: { ...process.env, PELLUCRANE_HOME: home, ...env }, stdio: ['ignore', 'ignore', 'inherit'] },
  )
  const ended = once(app, 'exit')
  return {
    pid: app.pid,
    page: watchPage(app, watchedAt),
    /** As the Exit item of its menu does. Answers the exit code. */
    async quit(): Promise<number | null> {
      app.kill('SIGTERM')
      const [code] = await ended
      return code
    },
  }
}
