/*
 * Checks which recordings become benchmark samples, with lengths set right at the limits between
 * too short, short, middling and long. As the id is the length, a result shows at once what was
 * picked.
 */
import { expect, test } from 'vitest'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { pickGenericSamples, pickStratifiedSemantic } from './benchmarkSamples.ts'

/** Recordings of these lengths, which are their ids, too. */
const recordings = (title: string, ...lengths: (number | null)[]) =>
  lengths.map(
    (durationSeconds) =>
      ({
        sourceId: String(durationSeconds),
        title,
        durationSeconds,
        resolvedBackupPath: '/memo.m4a',
      }) as VoiceMemoRecord,
  )

/**
 * Its 50 seconds would put it second among the short ones, but without an audio path it must not
 * appear.
 */
const silent = { ...recordings('Lost', 50)[0], resolvedBackupPath: null } as VoiceMemoRecord
const unnamed = recordings('New Recording 2', 14, 15, 240, 241, null)
const named = recordings('River', 9, 10, 59, 60, 30, 179, 180, 40, 900, null)
const library = [silent, ...unnamed, ...named]

// A limit of 9 allows three of each length group: 59, 40, 30, then 179, 60, then 900, 180; the 10
// left over comes last. A limit of 4 allows two of each, and the cut after four drops the long
// ones.
test.each([
  // Of each length the longest; the rest, as they are listed, fill what is missing.
  [9, [59, 40, 30, 179, 60, 900, 180, 10]],
  [7, [59, 40, 30, 179, 60, 900, 180]],
  [4, [59, 40, 179, 60]],
  [0, []],
  [-1, []],
])('%s named recordings are picked by their lengths', (limit, lengths) => {
  const picked = pickStratifiedSemantic(library, limit)
  expect(picked.map(({ durationSeconds }) => durationSeconds)).toEqual(lengths)
})

test('recordings without a name are picked as they are listed, if they are neither short nor long', () => {
  // Only two are found for a limit of three: 14 and 241 lie just outside, and an unknown length
  // counts as 0.
  expect(pickGenericSamples(library, 3)).toMatchObject([
    { sourceId: '15', cohort: 'generic', groundTruthTitle: 'New Recording 2' },
    { sourceId: '240' },
  ])
  expect(pickGenericSamples(library, 1)).toHaveLength(1)
})
