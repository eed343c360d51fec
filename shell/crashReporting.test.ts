/*
 * Checks where the address for crash reports comes from, and when an error is passed on to it. The
 * folders are temporary ones laid out like a release and a checkout, and a fake host hands out a
 * `capture` that counts its calls.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { logger, setLogErrorListener } from '../src/diagnostics/logger.ts'
import { makeTempFolder, removeFolder } from '../src/filesystem/tempFolder.ts'
import { writeSettings } from '../src/settings/settings.ts'
import { initCrashReporting, resolveCrashReportDsn } from './crashReporting.ts'
import { createFakeHost } from './testing/fakeHost.ts'

function makeFolders() {
  const root = makeTempFolder('pellucrane-test-')
  onTestFinished(() => removeFolder(root))
  const write = (text: string, ...path: string[]) => {
    mkdirSync(join(root, ...path), { recursive: true })
    writeFileSync(join(root, ...path, 'crash-report-dsn'), text)
  }
  return { root, write, folders: { resourcesFolder: join(root, 'resources'), appFolder: join(root, 'app') } }
}

test('reports go where the launch says, else the release, else nowhere', () => {
  const { write, folders } = makeFolders()
  expect(resolveCrashReportDsn(folders, {})).toBe('')
  write('https://b@reports.example/2\n', 'app', 'resources')
  // Only white space counts as no address, so the one in the app's folder still holds.
  write(' \n', 'resources')
  expect(resolveCrashReportDsn(folders, {})).toBe('https://b@reports.example/2')
  write('https://a@reports.example/1', 'resources')
  expect(resolveCrashReportDsn(folders, {})).toBe('https://a@reports.example/1')
  expect(resolveCrashReportDsn(folders, { CRASH_REPORT_DSN: 'https://c@reports.example/3' })).toBe(
    'https://c@reports.example/3',
  )
})

test('what fails is reported by a release alone, and only while its user agrees', async () => {
  // The listener belongs to the logger module, and would outlast this test.
  onTestFinished(() => setLogErrorListener(null))
  const { root, write } = makeFolders()
  const capture = vi.fn()
  const startCrashReports = vi.fn(async () => capture)
  const start = (isPackaged: boolean) =>
    initCrashReporting(createFakeHost(root, { isPackaged, startCrashReports }).host)
  // Each of these two starts lacks one condition: the first has no address yet, the second has one
  // but isn't packaged.
  await start(true)
  write('https://a@reports.example/1', 'resources')
  await start(false)
  expect(startCrashReports).not.toHaveBeenCalled()

  await start(true)
  expect(startCrashReports).toHaveBeenCalledTimes(1)
  logger.error('shell.bootstrap_failed', { message: 'no port' })
  expect(capture).not.toHaveBeenCalled()
  // Consent is asked for at each error, not once at the start: the same listener that kept the
  // first error back passes on the second, without another `start`.
  writeSettings({ diagnosticsEnabled: true })
  logger.error('shell.bootstrap_failed', { message: 'no port' })
  expect(capture).toHaveBeenCalledTimes(1)
})
