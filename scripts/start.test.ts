import { createRequire } from 'node:module'
import { basename, dirname } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { withTempFolder } from '../src/filesystem/tempFolder.ts'
import { runChild } from '../src/runtime/runChild.ts'
import { CHECKOUT } from '../test/serverProcess.ts'
import { makeCommand } from '../test/standIns.ts'

/** Runs a command in a terminal of its own, presses Control-C there once the app is open, and tells what it said and how it ended. */
const TERMINAL = `
import os, pty, sys
command, terminal = pty.fork()
if command == 0:
    os.execvp(sys.argv[1], sys.argv[1:])
said = b''
while True:
    try:
        more = os.read(terminal, 1024)
    except OSError:
        break
    if not more:
        break
    said += more
    if said.endswith(b'The app is open\\r\\n'):
        os.write(terminal, b'\\x03')
print(said.decode(), 'It ended with', os.waitpid(command, 0)[1])`

/** As Electron does, it quits in order when it's asked once, and dies when it's asked again. */
const APP = `
  let isAsked = false
  process.on('SIGINT', () => {
    if (isAsked) process.exit(1)
    isAsked = true
    setTimeout(() => { console.log('All is saved'); process.exit() }, 1000)
  })
  setInterval(() => {}, 1000)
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
    const start = [process.execPath, 'dist/scripts/start.js']
    const { stdout, stderr } = await runChild('python3', ['-c', TERMINAL, ...start], { cwd: CHECKOUT })
    expect(stdout.toString('utf8') + stderr).toMatch(/The app is open\s.*All is saved\s+It ended with 0\n$/s)
  }))
