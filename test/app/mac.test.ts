import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect, onTestFinished, test } from 'vitest'
import { currentProduct } from '../../src/app/product.ts'
import { WORKBENCH_HOME } from '../../src/filesystem/paths.ts'
import { writeLibraryHorizon } from '../../src/processing/libraryHorizon.ts'
import type { ApiRecording } from '../../src/shared/apiRecording.ts'
import { makeMemoLibrary, TITLE } from '../memoLibrary.ts'
import { finishSetup } from '../pastSetup.ts'
import { recordMemo } from '../recordMemo.ts'
import { CHECKOUT, ON_A_MAC } from '../serverProcess.ts'
import { makeCommand, useStandIns } from '../standIns.ts'

/** What a developer's `npm start` does once set-up is through, on a Mac whose Electron shows no window. */
function startOnMac({ state, pathOf }: ReturnType<typeof useStandIns>) {
  const standIn = pathToFileURL(pathOf('electron.js')).href
  makeCommand(
    join(state, 'node_modules', '.bin'),
    'electron',
    `cd '${CHECKOUT}' && exec '${process.execPath}' --import '${standIn}' dist/shell/main.js`,
  )
  const start = spawn(process.execPath, [ON_A_MAC, join(CHECKOUT, 'dist', 'scripts', 'start.js')], {
    cwd: state,
    env: { ...process.env, TERM_PROGRAM: 'Apple_Terminal' },
    stdio: ['ignore', 'pipe', 'inherit'],
    detached: true,
  })
  let said = ''
  start.stdout.setEncoding('utf8').on('data', (text) => (said += text))
  const ended = once(start, 'close')
  onTestFinished(async () => {
    if (start.pid && start.exitCode === null) process.kill(-start.pid, 'SIGTERM')
    await ended
  })
  return { said: () => said }
}

test('npm start on a Mac says who needs access, opens the window, and names the next memo', async () => {
  await makeMemoLibrary(['first'], new Date('2026-03-20T20:00:00Z'))
  writeLibraryHorizon(new Date('2026-03-20T20:00:01Z'))
  finishSetup(WORKBENCH_HOME)
  const { said } = startOnMac(useStandIns())
  await expect.poll(said).toMatch(/asks about Terminal, not about Pellucrane.*\[electron] shows http/s)
  const [, origin] = /shows (http:\/\/[^/]+)/.exec(said()) ?? []

  recordMemo('second')
  const titles = async () => {
    const answer = await fetch(`${origin}/api/recordings`)
    const { recordings } = (await answer.json()) as { recordings: ApiRecording[] }
    return recordings.map(({ title }) => title)
  }
  await expect.poll(titles).toEqual([expect.stringContaining(TITLE), 'New Recording'])
  // Whoever opens a private link asks the server beside the app.
  const askForLink = () =>
    fetch(`http://127.0.0.1:${currentProduct().apiPort + 1}/`).then(() => 'answered', String)
  await expect.poll(askForLink).toBe('answered')
})
