/*
 * Checks the two halves of the time estimate: the pace of a run, as seconds worked for each second
 * of audio, and the shares of waiting takes that this pace is applied to. A pace that can't be
 * told is null, and so is each time derived from it.
 */
import { expect, test } from 'vitest'
import { recordingOf } from '../../test/apiServer.ts'
import { librarySlices, rateFromRun } from './librarySlices.ts'

const STARTED = '2026-01-01T10:00:00.000Z'
/**
 * Ids are the positions in the list, which is also how the lengths below are keyed. Each entry is
 * stamped with the start, so a run that is made to start later counts none of them.
 */
const run = (outcomes: readonly ('processed' | 'failed')[], finishedAt: string | null) => ({
  startedAt: STARTED,
  finishedAt,
  ledger: outcomes.map((outcome, n) => ({
    ...{ sourceId: `${n}`, title: null, takeName: null, newTitle: null, at: STARTED, kind: null },
    outcome,
  })),
})
const all = (count: number) => Array<'processed'>(count).fill('processed')
const lengths = (...seconds: (number | null)[]) => new Map(seconds.map((length, n) => [`${n}`, length]))
const TWO_MINUTES_LATER = '2026-01-01T10:02:00.000Z'

// Two minutes for 60 seconds of audio make a pace of 2. An unfinished run is measured up to the
// given now, three minutes after the start, which makes 3. An unknown length adds nothing, so 59
// seconds stay below the minimum of 60.
test.each([
  ['enough takes', run(all(3), TWO_MINUTES_LATER), lengths(20, 20, 20), 2],
  ['still at work', run(all(3), null), lengths(20, 20, 20), 3],
  ['two takes', run(all(2), TWO_MINUTES_LATER), lengths(100, 100), null],
  ['one of three failed', run([...all(2), 'failed'], TWO_MINUTES_LATER), lengths(100, 100, 100), null],
  ['too little audio', run(all(3), TWO_MINUTES_LATER), lengths(59, null), null],
  [
    'takes that were finished before it',
    { ...run(all(3), TWO_MINUTES_LATER), startedAt: '2026-01-01T10:01:00.000Z' },
    lengths(20, 20, 20),
    null,
  ],
  ['a clock set back', run(all(3), '2026-01-01T09:00:00.000Z'), lengths(20, 20, 20), null],
  ['no run', null, lengths(), null],
])('the pace of a run: %s', (_, of, durations, rate) => {
  expect(rateFromRun(of, durations, Date.parse(STARTED) + 180_000)).toBe(rate)
})

test('each share of what waits is told with its size and time', () => {
  const pending = Array.from({ length: 10 }, (_, n) =>
    recordingOf(`${n}`, { durationSeconds: 10.26, resolvedBackupPath: `/${n}`, fileSizeBytes: 1000 }),
  )
  // Times come from the unrounded audio: 2 × 10.26 is 20.52, so 21, where the rounded 10 seconds
  // would give 20. A share that ends within a take includes it: 25 percent is 2500 bytes, which
  // takes three.
  expect(librarySlices(pending, 2)).toEqual([
    { percent: 5, count: 1, bytes: 1000, audioSeconds: 10, etaSeconds: 21 },
    { percent: 10, count: 1, bytes: 1000, audioSeconds: 10, etaSeconds: 21 },
    { percent: 25, count: 3, bytes: 3000, audioSeconds: 31, etaSeconds: 62 },
    { percent: 50, count: 5, bytes: 5000, audioSeconds: 51, etaSeconds: 103 },
    { percent: 100, count: 10, bytes: 10_000, audioSeconds: 103, etaSeconds: 205 },
  ])
  expect(librarySlices(pending, null)[0]?.etaSeconds).toBeNull()
  const nothing = { percent: 100, count: 0, bytes: 0, audioSeconds: 0, etaSeconds: null }
  // Without audio there is no time to tell, even when the pace is known.
  expect(librarySlices([], 2).at(-1)).toEqual(nothing)
})
