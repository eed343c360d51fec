/*
 * Checks how a batch is put together, from its parts to the whole: sorting by date, choosing by
 * bytes, splitting by length, and then the plan that joins them. Recordings are made up and carry
 * just the facts a case turns on, and results are compared as lists of ids. The plan cases share
 * one small library whose ids tell what was done to each recording already.
 */
import { expect, test } from 'vitest'
import { recordingOf } from '../../test/apiServer.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { planBatch } from './batchPlan.ts'
import { partitionByDurationTiers } from './durationTiers.ts'
import { selectBySizeBudget, sortRecordingsByDateDesc } from './sizeBudget.ts'

/**
 * A path and a size of 100 bytes are given to each by default, because a recording lacking either
 * would not be chosen.
 */
const memo = (sourceId: string, facts: Partial<VoiceMemoRecord> = {}) =>
  recordingOf(sourceId, { resolvedBackupPath: `/${sourceId}.m4a`, fileSizeBytes: 100, ...facts })
const idsOf = (recordings: readonly VoiceMemoRecord[]) => recordings.map(({ sourceId }) => sourceId)

test('the newest come first, those of one moment in a fixed order, and what has no date last', () => {
  const at = (sourceId: string, recordedAt: string | null) => memo(sourceId, { recordedAt })
  // 11:00 at +01:00 is 10:00 UTC, the same moment as b, so the id decides and A goes first.
  // "yesterday" cannot be read as a date and ranks with the undated one, again by id.
  const listed = [
    at('undated', null),
    at('b', '2026-01-02T10:00:00Z'),
    at('A', '2026-01-02T11:00:00+01:00'),
    at('damaged', 'yesterday'),
    at('new', '2026-03-01T10:00:00Z'),
  ]
  expect(idsOf(sortRecordingsByDateDesc(listed))).toEqual(['new', 'A', 'b', 'damaged', 'undated'])
})

test.each([
  [0, [], 0],
  [-5, [], 0],
  [0.1, ['large'], 1],
  [60, ['large'], 900],
  [61, ['large', 'b'], 915],
  [100, ['large', 'b', 'c', 'd'], 1500],
  [250, ['large', 'b', 'c', 'd'], 1500],
])('%d %% of the audio by size', (percent, expected, budgetBytes) => {
  // Only large, b, c and d count: 900 + 3 × 200 = 1500 bytes. At 60 % the budget is 900, which
  // large fills exactly. At 61 % it is 915, and the 15 bytes left over bring in all of b, so a
  // selection may exceed its budget. Shares below 0 and above 100 act as 0 and 100.
  const recordings = [
    memo('unknown size', { fileSizeBytes: null }),
    memo('empty', { fileSizeBytes: 0 }),
    memo('elsewhere', { resolvedBackupPath: null, fileSizeBytes: 5000 }),
    memo('large', { fileSizeBytes: 900 }),
    ...['b', 'c', 'd'].map((id) => memo(id, { fileSizeBytes: 200 })),
  ]
  const chosen = selectBySizeBudget(recordings, percent)
  expect(idsOf(chosen.selected)).toEqual(expected)
  expect(chosen).toMatchObject({ totalBytes: 1500, budgetBytes })
})

test('takes of about one length are worked on together', () => {
  // Each lower bound belongs to the longer tier: 60 opens the second, 180 the third and 480 the
  // last. An unknown length counts as short, while NaN ends up in the last tier. The ids are the
  // positions in this list.
  const lengths = [null, 59.9, 60, 179, 180, 480, 3600, Number.NaN]
  const recordings = lengths.map((durationSeconds, n) => memo(`${n}`, { durationSeconds }))
  const tiers = partitionByDurationTiers(recordings)
  expect(tiers.map(({ tier, recordings: ofTier }) => [tier.label, idsOf(ofTier)])).toEqual([
    ['Under 1 min', ['0', '1']],
    ['1–3 min', ['2', '3']],
    ['3–8 min', ['4']],
    ['Over 8 min', ['5', '6', '7']],
  ])
  // Tiers that would be empty are left out.
  expect(partitionByDurationTiers([memo('only', { durationSeconds: 200 })])).toHaveLength(1)
})

/** Newest first: each is a day older than the one before. */
const library = [memo('both'), memo('heard', { durationSeconds: 100 }), memo('titled'), memo('done')].map(
  (recording, n) => ({ ...recording, recordedAt: `2026-01-${20 - n}T10:00:00Z` }),
)
/**
 * Against this, "both" still needs listening and a title, "heard" a title, "titled" listening, and
 * "done" nothing.
 */
const PLAN = {
  percent: 100,
  force: false,
  suggestTitles: true,
  analyzed: new Set(['heard', 'done']),
  titled: new Set(['titled', 'done']),
}
const planned = (options: Partial<typeof PLAN>) => {
  const { tiers, bytes } = planBatch(library, { ...PLAN, ...options })
  return {
    toHear: tiers.map(({ toHear }) => idsOf(toHear)),
    toTitle: tiers.map(({ toTitle }) => idsOf(toTitle)),
    untitled: tiers.map(({ untitled }) => idsOf(untitled)),
    bytes,
  }
}

test('what is listened to is named too, beside what only lacks a title', () => {
  // "titled" is named again because it is listened to, but is not among the untitled. "heard"
  // lasts 100 seconds and so makes up the second tier. The 200 bytes are those of the two to be
  // listened to.
  expect(planned({})).toMatchObject({
    toHear: [['both', 'titled'], []],
    toTitle: [['both', 'titled'], ['heard']],
    untitled: [['both'], ['heard']],
    bytes: { totalBytes: 200 },
  })
})

// At 30 % each list has 200 bytes and a budget of 60, which its newest, "both", covers alone;
// "heard" then has to wait. With nothing to listen to, the bytes are those of the naming list.
// Force takes in all four, 400 bytes.
test.each<[string, Partial<typeof PLAN>, string[][], string[][], number]>([
  ['each share is one of its own list', { percent: 30 }, [['both']], [['both']], 200],
  ['without titles', { suggestTitles: false }, [['both', 'titled']], [[]], 200],
  ['all heard already', { analyzed: new Set(idsOf(library)) }, [[], []], [['both'], ['heard']], 200],
  [
    'all again',
    { force: true },
    [['both', 'titled', 'done'], ['heard']],
    [['both', 'titled', 'done'], ['heard']],
    400,
  ],
  ['nothing left', { analyzed: new Set(idsOf(library)), titled: new Set(idsOf(library)) }, [], [], 0],
])('%s', (_, options, toHear, toTitle, totalBytes) => {
  expect(planned(options)).toMatchObject({ toHear, toTitle, bytes: { totalBytes } })
})
