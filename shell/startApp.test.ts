import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { logger } from '../src/diagnostics/logger.ts'
import { makeTempFolder, removeFolder } from '../src/filesystem/tempFolder.ts'
import { pretendPlatform } from '../src/runtime/hostPlatform.ts'
import { startApp } from './startApp.ts'
import { createFakeHost } from './testing/fakeHost.ts'

beforeEach(() => void vi.stubEnv('PELLUCRANE_FRESH_PROFILE', '1'))

async function start(
  platform: NodeJS.Platform,
  facts: Parameters<typeof createFakeHost>[1] = {},
  failure?: Error,
) {
  const folder = makeTempFolder('pellucrane-test-')
  pretendPlatform(platform)
  const desktop = createFakeHost(folder, facts)
  onTestFinished(async () => {
    if (desktop.exits.length === 0) desktop.host.requestQuit()
    await expect.poll(() => desktop.exits.length).toBe(1)
    pretendPlatform()
    removeFolder(folder)
  })
  await startApp(desktop.host, failure)
  return desktop
}

test('on a Mac the app goes on without its window, and a click on its icon brings another', async () => {
  const { windows, exits, activate } = await start('darwin')
  activate()
  windows[0]?.close()
  activate()
  expect(windows.map(({ isGone }) => isGone)).toEqual([true, false])
  await expect.poll(() => windows[1]?.loads).toEqual(windows[0]?.loads)
  expect(exits).toEqual([])
})

test('elsewhere the app ends with its window', async () => {
  const { windows, exits } = await start('linux')
  windows[0]?.close()
  await expect.poll(() => exits).toEqual([0])
})

test('a start that fails is told of, and ends in order, but not as a success', async () => {
  const logged = vi.spyOn(logger, 'error')
  const openWindow = () => {
    throw new Error('No window')
  }
  const { exits, failures } = await start('linux', { openWindow })
  expect(logged).toHaveBeenCalledWith('shell.bootstrap_failed', { message: 'No window' })
  expect(failures).toEqual(['Pellucrane couldn’t start: No window'])
  await expect.poll(() => exits).toEqual([1])
})

test('what failed before the app could tell of it is told, and nothing is started', async () => {
  const logged = vi.spyOn(logger, 'error')
  const { windows, exits } = await start('linux', {}, new Error('EISDIR: .env'))
  expect(logged).toHaveBeenCalledWith('shell.bootstrap_failed', { message: 'EISDIR: .env' })
  await expect.poll(() => exits).toEqual([1])
  expect(windows).toEqual([])
})
