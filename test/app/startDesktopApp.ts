import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { chromium, type Page } from 'playwright'
import { onTestFinished } from 'vitest'
import { WORKBENCH_HOME } from '../../src/filesystem/paths.ts'
import { repoRoot } from '../../src/filesystem/repoRoot.ts'

const MAIN = join(repoRoot(import.meta.url), 'dist', 'shell', 'main.js')

async function watchPage(app: ChildProcess, watchedAt: string): Promise<Page> {
  while (!existsSync(watchedAt)) {
    if (app.exitCode !== null) throw new Error('The app ended before it had a window')
    await setTimeout(20)
  }
  const [port] = readFileSync(watchedAt, 'utf8').split('\n')
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  const [page] = browser.contexts()[0]?.pages() ?? []
  if (!page) throw new Error('The app has no window')
  return page
}

/** Starts the desktop app as it's built, in this test's own home unless told otherwise, and shows the page in its window. */
export async function startDesktopApp({
  home = WORKBENCH_HOME,
  product = 'music',
  switches = [] as string[],
} = {}) {
  const dataFolder = join(home, 'window')
  // Chromium writes there at which port it can be watched.
  const watchedAt = join(dataFolder, 'chromium', 'DevToolsActivePort')
  rmSync(watchedAt, { force: true })
  const app = spawn(
    process.execPath,
    [MAIN, `--user-data-dir=${dataFolder}`, '--remote-debugging-port=0', ...switches],
    {
      env: { ...process.env, PELLUCRANE_HOME: home, PELLUCRANE_APP: product },
      stdio: ['ignore', 'ignore', 'inherit'],
    },
  )
  const ended = once(app, 'exit')
  /** As the Exit item of its menu does. Answers the exit code. */
  async function quit(): Promise<number | null> {
    app.kill('SIGTERM')
    const [code] = await ended
    return code
  }
  onTestFinished(async () => void (await quit()))
  return { page: await watchPage(app, watchedAt), quit }
}
