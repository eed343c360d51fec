import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { app } from 'electron'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { CrashReportOptions } from '../../src/diagnostics/crashReportClient.ts'
import { makeTempFolder, removeFolder } from '../../src/filesystem/tempFolder.ts'
import { electronHost } from './electronHost.ts'

/** As much of Electron as keeps its folders, each of which must be there. */
vi.mock('electron', async () => {
  const { statSync } = await import('node:fs')
  const paths = new Map<string, string>()
  return {
    app: {
      commandLine: { getSwitchValue: () => process.env.NAMED_FOLDER ?? '' },
      getAppPath: () => '',
      getVersion: () => '1.0.0',
      getPath: (name: string) => paths.get(name),
      setPath: (name: string, path: string) => statSync(path) && paths.set(name, path),
    },
  }
})
vi.mock('./electronUpdates.ts', () => ({ updateClient: null }))
const crashReports = vi.hoisted(() => ({ isLoaded: false }))
vi.mock('./electronCrashReports.ts', () => {
  crashReports.isLoaded = true
  return { startCrashReports: () => () => {} }
})

test.each(['by the launch', 'by the app'])(
  'what the browser keeps never lies among the library, and what an earlier version left there comes along; named %s',
  (by) => {
    const parent = makeTempFolder('pellucrane-test-host-')
    onTestFinished(() => removeFolder(parent))
    const folder = join(parent, 'PelluCrane')
    const leave = (words: string) => {
      mkdirSync(join(folder, 'Local Storage'), { recursive: true })
      writeFileSync(join(folder, 'Local Storage', 'typed'), words)
    }
    vi.stubEnv('NAMED_FOLDER', by === 'by the launch' ? folder : '')
    const start = () => {
      const host = electronHost()
      if (by === 'by the app') host.setDataFolder(folder)
      expect(host.dataFolder()).toBe(folder)
      return readFileSync(join(app.getPath('sessionData'), 'Local Storage', 'typed'), 'utf8')
    }
    leave('the second verse')
    expect(start()).toBe('the second verse')
    expect(app.getPath('sessionData')).toBe(join(folder, 'chromium'))
    // The earlier version was started once more.
    leave('')
    expect(start()).toBe('the second verse')
  },
)

test('the client for crash reports, which is slow to load, is loaded only when it is started', async () => {
  const host = electronHost()
  expect(crashReports.isLoaded).toBe(false)
  await host.startCrashReports({} as CrashReportOptions)
  expect(crashReports.isLoaded).toBe(true)
})
