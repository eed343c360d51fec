import { expect, onTestFinished, test, vi } from 'vitest'
import type { ICloudLookupResult } from '../src/container/iCloudLookup.ts'
import { resolvedICloudContainer } from '../src/container/place.ts'
import { createDesktopApp } from './desktopApp.ts'
import { followICloudContainer, ICLOUD_RETRY_MS } from './icloud.ts'
import { createFakeHost } from './testing/fakeHost.ts'

const without = (reason: Extract<ICloudLookupResult, { reason: string }>['reason']) =>
  ({ status: 'unavailable', reason }) as const

test.each([
  [[without('not-granted')], null],
  [[without('signed-out'), without('timeout'), without('module-missing')], null],
  [[without('error'), { status: 'available', path: '/icloud' }], '/icloud'],
] as const)('iCloud is asked until the answer is final: %j', async (answers, path) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const waiting: ICloudLookupResult[] = [...answers]
  const lookUp = vi.fn(async () => waiting.shift() ?? without('error'))
  await followICloudContainer(createDesktopApp(createFakeHost('/nowhere').host), lookUp)
  expect(lookUp).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(5 * ICLOUD_RETRY_MS)
  expect(lookUp).toHaveBeenCalledTimes(answers.length)
  expect(resolvedICloudContainer()).toBe(path)
})
