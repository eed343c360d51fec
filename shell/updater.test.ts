import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { makeTempFolder, removeFolder } from '../src/filesystem/tempFolder.ts'
import type { UpdateEvents } from './host/shellHost.ts'
import { createFakeHost } from './testing/fakeHost.ts'
import { createAppUpdater } from './updater.ts'

function startUpdater({ isPackaged = true, hasFeed = true } = {}) {
  const folder = makeTempFolder('pellucrane-test-')
  onTestFinished(() => removeFolder(folder))
  if (hasFeed) writeFileSync(join(folder, 'app-update.yml'), '')
  let events: UpdateEvents | undefined
  const client = {
    listen: (listeners: UpdateEvents) => {
      events = listeners
    },
    check: vi.fn(async () => {}),
    quitAndInstall: vi.fn(),
  }
  const facts = { isPackaged, resourcesFolder: folder, updateClient: () => client }
  const updater = createAppUpdater(createFakeHost(folder, facts).host)
  return { updater, client, events: events as UpdateEvents }
}

test.each([
  [{ isPackaged: false }, 'not-packaged'],
  [{ hasFeed: false }, 'test-build'],
])('an app that cannot update says so and asks nobody: %o', async (build, because) => {
  const { updater, client } = startUpdater(build)
  updater.start()
  updater.installNow()
  const status = await updater.checkNow()
  expect(JSON.stringify(status)).toBe(
    `{"state":"unavailable","unavailableBecause":"${because}","currentVersion":"1.2.3","availableVersion":null,"downloadPercent":null,"error":null,"checkedAt":null}`,
  )
  expect([client.check, client.quitAndInstall].map(({ mock }) => mock.calls)).toEqual([[], []])
})

test('an update arrives by itself, is not disturbed on its way, and is installed on request', async () => {
  const { updater, client, events } = startUpdater()
  const stateNow = () => {
    const { state, availableVersion, downloadPercent, error } = updater.getStatus()
    return [state, availableVersion, downloadPercent, error]
  }
  expect(stateNow()).toEqual(['idle', null, null, null])
  events.notAvailable()
  expect(stateNow()).toEqual(['up-to-date', null, null, null])
  updater.installNow()

  events.checking()
  events.available('1.3.0')
  events.progress(41.6)
  expect((await updater.checkNow()).downloadPercent).toBe(42)
  events.failed('The line is down')
  expect(stateNow()).toEqual(['error', '1.3.0', 42, 'The line is down'])
  expect(client.check).not.toHaveBeenCalled()

  client.check.mockRejectedValueOnce(new Error('No feed'))
  expect(await updater.checkNow()).toMatchObject({ state: 'error', error: 'No feed' })
  events.downloaded('1.3.0')
  expect(stateNow()).toEqual(['ready', '1.3.0', 100, null])
  await updater.checkNow()
  expect(client.check).toHaveBeenCalledTimes(1)
  expect(client.quitAndInstall).not.toHaveBeenCalled()
  updater.installNow()
  expect(client.quitAndInstall).toHaveBeenCalledTimes(1)
})

test('it looks for updates at once and every four hours, one look at a time', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { updater, client } = startUpdater()
  updater.start()
  await updater.checkNow()
  expect(client.check).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(8 * 60 * 60_000)
  expect(client.check).toHaveBeenCalledTimes(3)
  updater.stop()
  await vi.advanceTimersByTimeAsync(8 * 60 * 60_000)
  expect(client.check).toHaveBeenCalledTimes(3)
})
