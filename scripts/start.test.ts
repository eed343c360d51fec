import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createRequire } from 'node:module'
import { basename, dirname } from 'node:path'
import { createInterface } from 'node:readline'
import { expect, onTestFinished, test, vi } from 'vitest'
import { withTempFolder } from '../src/filesystem/tempFolder.ts'
import { CHECKOUT } from '../test/serverProcess.ts'
import { makeCommand } from '../test/standIns.ts'

/** As Electron does, it quits in order when it's asked once, and dies when it's asked again. Never asked, it ends by itself. */
const APP = `
  let isAsked = false
  process.on('SIGINT', () => {
    if (isAsked) process.exit(1)
    isAsked = true
    setTimeout(() => { console.log('All is saved'); process.exit() }, 1000)
  })
  setTimeout(() => process.exit(2), 60_000)
  console.log('The app is open')`

test('Control-C has the app on a Mac quit in order, and the command waits for that', () =>
  withTempFolder('start-test-', async (folder) => {
    onTestFinished(() => void vi.unstubAllEnvs())
    vi.stubEnv('PELLUCRANE_PLATFORM', 'darwin')
    // No server for private links beside it.
    vi.stubEnv('PELLUCRANE_API_BASE', 'http://127.0.0.1')
    vi.stubEnv('ELECTRON_OVERRIDE_DIST_PATH', folder)
    const electron: string = createRequire(import.meta.url)('electron')
    makeCommand(dirname(electron), basename(electron), `exec '${process.execPath}' -e "${APP}"`)
    const start = spawn(process.execPath, ['dist/scripts/start.js'], {
      cwd: CHECKOUT,
      detached: true,
      stdio: ['ignore', 'pipe', 'inherit'],
    })
    const ended = once(start, 'exit')
    const said: string[] = []
    for await (const line of createInterface(start.stdout)) {
      said.push(line)
      // A terminal, too, sends it to everything that the command has started.
      if (line === 'The app is open') process.kill(-Number(start.pid), 'SIGINT')
    }
    expect(said.slice(-2)).toEqual(['The app is open', 'All is saved'])
    expect(await ended).toEqual([0, null])
  }))
