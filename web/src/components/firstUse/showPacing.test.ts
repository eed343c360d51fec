/*
 * Plays made-up runs against a made-up clock to check which take is on screen when. `runAt`,
 * `listening` and `titled` build snapshots; `play` feeds them to the pacing and notes each change
 * of the screen. The pacing functions are pure and take the time as an argument, so no timers are
 * needed. Further tests look at the resulting rows and at which run counts as ours.
 */
import { expect, test } from 'vitest'
import type { AnalyzeRunLedgerEntry, AnalyzeRunSnapshot } from '#shared/analyzeRun.ts'
import {
  advancePacing,
  displayedTake,
  emptyPacing,
  giveOk,
  isOurRun,
  observeRun,
  pacingSettled,
  showRows,
} from './showPacing.ts'

/** A run that has finished these takes and is at that one. */
function runAt(inHand: string | null, finished: Record<string, Partial<AnalyzeRunLedgerEntry>> = {}) {
  // Takes are listed in the order given, which is also the order in which they queue. An entry's
  // own fields override the defaults.
  const ledger = Object.entries(finished).map(([sourceId, entry]) => ({
    sourceId,
    title: `Old ${sourceId}`,
    takeName: null,
    newTitle: null,
    ...entry,
  }))
  const progress = { currentSourceId: inHand, currentTitle: `Old ${inHand}`, currentNewTitle: null }
  // The cast allows a snapshot with just the fields that the pacing reads. Without a `phase`, the
  // run counts as past listening and not yet done.
  return { active: true, ledger, progress } as unknown as AnalyzeRunSnapshot
}
const listening = (run: AnalyzeRunSnapshot): AnalyzeRunSnapshot => ({
  ...run,
  progress: { ...run.progress, phase: 'analyzing' },
})
const titled = (...ids: string[]) => Object.fromEntries(ids.map((id) => [id, { newTitle: `New ${id}` }]))

/** Looks at the run at those moments, and answers when what came on screen. */
function play(looks: Record<number, AnalyzeRunSnapshot>, { until = 10_000, okAt = Number.NaN } = {}) {
  const seen: string[] = []
  let pacing = emptyPacing
  let settledAt: number | null = null
  for (let now = 0; now <= until; now += 100) {
    const run = looks[now]
    // News and the OK go in before the pacing advances, so a take reported at 0 is on screen at 0.
    // `okAt` is NaN by default, which equals no moment and also means that no OK is required.
    if (run) pacing = observeRun(pacing, run, now)
    if (now === okAt) pacing = giveOk(pacing)
    pacing = advancePacing(pacing, now, !Number.isNaN(okAt))
    const take = displayedTake(pacing)
    const shown = take && `${take.title ?? take.name}`
    // Noted only when the words change, so a title landing on the displayed take counts as a
    // change too.
    if (shown && !seen.at(-1)?.endsWith(` ${shown}`)) seen.push(`${now} ${shown}`)
    // Any unsettled moment resets this, so it ends as the start of the last settled stretch, or
    // null if the end is unsettled.
    if (!pacingSettled(pacing, now, !Number.isNaN(okAt))) settledAt = null
    else settledAt ??= now
  }
  return { pacing, seen, settledAt }
}

// The number at the end of each row is when the show settles. In the second, the title lands at
// 600 and holds until 2600; 'Old B' then has its second, until 3600. In the last, the show settles
// at 2000, is unsettled by B at 3000 and settles again at 4000.
test.each([
  [
    'titles that landed between two looks each have their two seconds',
    { 0: runAt('C', titled('A', 'B')) },
    ['0 New A', '2000 New B', '4000 Old C'],
    5000,
  ],
  [
    'a title stays two seconds from when it lands',
    { 0: runAt('A'), 600: runAt('B', titled('A')) },
    ['0 Old A', '600 New A', '2600 Old B'],
    3600,
  ],
  [
    'a take without a title gives way after a second, if another waits',
    { 0: runAt('A'), 200: runAt('B') },
    ['0 Old A', '1000 Old B'],
    2000,
  ],
  [
    'what is only listened to comes once it gets its title',
    { 0: listening(runAt('A')), 1000: listening(runAt('B', { A: {} })), 2000: runAt('A', { A: {}, B: {} }) },
    ['2000 Old A'],
    3000,
  ],
  [
    'a take that kept its name before anybody could look comes in its order',
    { 0: runAt('C', { A: { outcome: 'processed' }, ...titled('B') }) },
    ['0 Old A', '1000 New B', '3000 Old C'],
    4000,
  ],
  [
    'a title that comes late has its turn',
    { 0: runAt('A'), 200: runAt('B'), 1500: runAt('B', titled('A')) },
    ['0 Old A', '1000 Old B', '2000 New A'],
    4000,
  ],
  [
    'a title is shown once, whatever the run still says of its take',
    { 0: runAt('A', titled('A')), 3000: runAt('B', titled('A')), 6000: runAt('A', titled('A')) },
    ['0 New A', '3000 Old B'],
    4000,
  ],
])('%s', (_, looks, expected, end) => {
  const { seen, settledAt } = play(looks)
  expect(seen).toEqual(expected)
  expect(settledAt).toBe(end)
})

// In the second run A and C were already shown by name, so the end adds just B, whose title is
// new.
test('once the run has ended, each take that kept its name stands in the list, but only once', () => {
  const end = { ...runAt('C', { A: {}, ...titled('B'), C: {} }), active: false }
  expect(play({ 0: end }).seen).toEqual(['0 Old A', '1000 New B', '3000 Old C'])
  expect(play({ 0: runAt('A'), 200: runAt('C'), 2500: end }).seen).toEqual([
    '0 Old A',
    '1000 Old C',
    '2500 New B',
  ])
})

// An early OK doesn't shorten the two seconds: given at 500, B still waits until 2000. Each title
// needs its own OK, so B, which gets none, keeps the show from settling.
test('where an OK is needed, a title stays until it is given', () => {
  const looks = { 0: runAt(null, titled('A', 'B')) }
  expect(play(looks, { okAt: 5000 }).seen).toEqual(['0 New A', '5000 New B'])
  expect(play(looks, { okAt: 500 }).seen).toEqual(['0 New A', '2000 New B'])
  expect(play(looks, { okAt: 5000 }).settledAt).toBeNull()
})

// Compared by identity: the very same object must come back, not an equal copy.
test('a look that tells nothing new changes nothing', () => {
  const run = runAt('C', { ...titled('A'), B: { outcome: 'processed' } })
  const { pacing } = play({ 0: run })
  expect(observeRun(pacing, run, 20_000)).toBe(pacing)
  expect(advancePacing(pacing, 20_000)).toBe(pacing)
})

// All four takes have been on screen by 4000, so the outcomes at 9000 reach rows that are long
// past. B has no kind and gets the general word, C failed and stays untitled, and D, the last row,
// is 'working' until the show is over.
test('a row says how the work on its take ended, also when that is known only later', () => {
  const looks = {
    0: runAt('A'),
    100: runAt('B'),
    200: runAt('C'),
    300: runAt('D'),
    9000: runAt('D', {
      A: { outcome: 'processed', kind: 'Sung' },
      B: { outcome: 'processed' },
      C: { outcome: 'failed' },
      D: { outcome: 'processed', kind: 'Spoken' },
    }),
  }
  const { pacing } = play(looks)
  const ends = (isOver: boolean) => showRows(pacing, isOver).map(({ state, kind }) => kind ?? state)
  expect(ends(false)).toEqual(['Sung', 'Processed', 'untitled', 'working'])
  expect(ends(true)).toEqual(['Sung', 'Processed', 'untitled', 'Spoken'])
})

// A run may start up to five seconds before the request and still be ours: 20:15:05 less 5 is
// exactly the start, 20:15:06 is one second too late.
test.each([
  [null, true],
  [Date.parse('2026-03-05T20:15:05Z'), true],
  [Date.parse('2026-03-05T20:15:06Z'), false],
])('asked for at %s, a run from 20:15:00 is ours: %s', (askedAt, isOurs) => {
  expect(isOurRun('2026-03-05T20:15:00Z', askedAt)).toBe(isOurs)
})
