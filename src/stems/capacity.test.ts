/*
 * Checks how many threads a separation gets and when memory allows one, with the platform and the
 * answer of sysctl replaced.
 */
import { afterEach, expect, test } from 'vitest'
import { useStandIns } from '../../test/standIns.ts'
import { detectMachineProfile, memoryHeadroom } from '../runtime/hardware.ts'
import { pretendPlatform } from '../runtime/hostPlatform.ts'
import { canAdmitSeparation, performanceCoreCount, separatorThreads } from './capacity.ts'

afterEach(() => pretendPlatform())

// Unasked, ten cores would give nine threads, but the limit is 8. A request is rounded down and
// passes both limits, as 12 threads on 4 cores show.
test.each([
  [undefined, 1, 1],
  [undefined, 2, 2],
  [undefined, 4, 3],
  [undefined, 10, 8],
  [3.7, 10, 3],
  [12, 4, 12],
])('asked for %s threads on %s fast cores the separator gets %s', (requested, cores, threads) => {
  expect(separatorThreads(requested, cores)).toBe(threads)
})

test('a Mac is asked once for its fast cores, and elsewhere two are left to everyone else', () => {
  const mac = useStandIns()
  // Linux has to come first: a count once probed is returned on any platform.
  pretendPlatform('linux')
  expect(performanceCoreCount()).toBe(Math.max(1, detectMachineProfile().cpuCount - 2))
  pretendPlatform('darwin')
  mac.answer('sysctl', '6\n')
  expect(performanceCoreCount()).toBe(6)
  mac.refuse('sysctl', 'gone')
  expect(performanceCoreCount()).toBe(6)
})

test('a separation needs the memory that it is expected to take, and some to spare', () => {
  const { totalBytes } = memoryHeadroom()
  expect(canAdmitSeparation({ predictedPeakRssBytes: 0, headroomBytes: 0 })).toBe(true)
  // Free memory can't exceed the total, and the other amount's default comes on top.
  expect(canAdmitSeparation({ predictedPeakRssBytes: totalBytes })).toBe(false)
  expect(canAdmitSeparation({ headroomBytes: totalBytes })).toBe(false)
})
