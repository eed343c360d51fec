import { setTimeout as sleep } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { setLogErrorListener } from '../src/diagnostics/logger.ts'
import { makeTempFolder, removeFolder } from '../src/filesystem/tempFolder.ts'
import { pretendPlatform } from '../src/runtime/hostPlatform.ts'
import { writeSettings } from '../src/settings/settings.ts'
import type { ShellHost } from './host/shellHost.ts'
import { createFakeHost } from './testing/fakeHost.ts'
// Loaded beforehand, it would overtake what isn't waited for.
import './startApp.ts'

const desktop = vi.hoisted(() => ({ host: null as ShellHost | null }))
vi.mock('./host/openHost.ts', () => ({ openHost: async () => desktop.host }))

test('a start that fails is reported, however long the client for reports takes to load', async () => {
  const folder = makeTempFolder('pellucrane-test-')
  vi.stubEnv('CRASH_REPORT_DSN', 'https://a@reports.example/1')
  vi.stubEnv('PELLUCRANE_PACKAGED', '')
  pretendPlatform('darwin')
  onTestFinished(() => {
    pretendPlatform()
    vi.unstubAllEnvs()
    setLogErrorListener(null)
    removeFolder(folder)
  })
  writeSettings({ diagnosticsEnabled: true })
  const reported: string[] = []
  const { host, exits } = createFakeHost(folder, {
    isPackaged: true,
    showMenuBar() {
      throw new Error('No menu')
    },
    async startCrashReports() {
      await sleep(300)
      return ({ message }) => void reported.push(message)
    },
  })
  desktop.host = host
  await import('./main.ts')
  await expect.poll(() => exits).toEqual([1])
  expect(reported).toEqual(['shell.bootstrap_failed'])
})
