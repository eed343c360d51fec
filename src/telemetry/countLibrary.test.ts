/*
 * Checks the numbers computed from a list of recordings and an index whose rows are picked to hit
 * one counting rule or another. The two aren't matched by id: the recordings give only their
 * number and total duration, the index gives the rest. The control plane's own validator then has
 * to accept the result, which ties the sender's fields to the receiver's.
 */
import { expect, test } from 'vitest'
import { validateTelemetryPayload } from '../../control-plane/src/telemetry.ts'
import { usageReport } from '../../control-plane/test/sampleReports.ts'
import { madeUpSource, recordingOf } from '../../test/apiServer.ts'
import { storeSungTake } from '../../test/sungTake.ts'
import { openTestIndex } from '../../test/testIndex.ts'
import { upsertAnalysis } from '../database/analyses.ts'
import { setRecordingStates } from '../database/recordingState.ts'
import { createSongGroups } from '../database/songGroups.ts'
import { updateUserTitle } from '../database/titleSuggestions.ts'
import { Library } from '../library/library.ts'
import { computeLibrarySnapshot } from './countLibrary.ts'

const snapshotOf = (index = openTestIndex(), recordings = [recordingOf('a')]) =>
  computeLibrarySnapshot({
    library: new Library(() => madeUpSource(recordings)),
    withIndex: (work) => work(index),
  })

test('a library is told in numbers', async () => {
  const index = openTestIndex()
  const analyze = (sourceId: string, contentStyle: string, evidenceJson: string) =>
    upsertAnalysis(index, {
      ...{ sourceId, contentStyle, evidenceJson, confidence: 1, description: null, analyzerVersion: '1' },
      ...{ status: sourceId === 'failed' ? 'failed' : 'ready', error: null },
    })
  // Neither the unknown id "wind" nor the null entry adds a count or a key.
  analyze('a', 'Sung', '{"components":[{"id":"guitar"},{"id":"singing_vocal"},{"id":"wind"},null]}')
  analyze('b', 'Sung', '{"components":[{"id":"guitar"}]}')
  // Counts as analyzed, though its style has no key: three analyses, but only two in the style
  // counts. Its broken JSON must be filtered out in the query, or json_extract would fail the
  // whole snapshot.
  analyze('c', 'Whistled', '{')
  analyze('failed', 'Unknown', '{"components":[{"id":"drums"}]}')
  storeSungTake(index, 'a', ['  over', 'the quay '])
  // Trimming leaves an empty string, which split turns into one empty piece. Dropping that gives 0
  // words rather than 1.
  storeSungTake(index, 'b', [' \n '])
  // 201 words are the fewest that reach the last bucket, and as many as the count goes up to.
  storeSungTake(index, 'c', ['la '.repeat(201)])
  storeSungTake(index, 'failed', ['la'], { status: 'failed' })
  updateUserTitle(index, 'a', 'Quay')
  setRecordingStates(index, ['b', 'c'], 'trashed')
  // A deleted recording is no trashed one, so the count stays at 2.
  setRecordingStates(index, ['failed'], 'deleted')
  createSongGroups(
    index,
    (['suggested', 'confirmed', 'dismissed'] as const).map((status) => ({
      ...{ id: status, name: 'Quay', status, members: [] },
    })),
  )
  // 10.2 + 20.3 + 0 for the unknown duration is 30.5, which rounds to 31. Rounding each one first
  // would give 30.
  const recordings = [10.2, 20.3, null].map((durationSeconds, n) => recordingOf(`${n}`, { durationSeconds }))
  const snapshot = await snapshotOf(index, recordings)
  expect(snapshot).toEqual({
    recordingCount: 3,
    analyzedCount: 3,
    transcribedCount: 3,
    titledCount: 1,
    trashedCount: 2,
    songGroupCount: 2,
    totalDurationSeconds: 31,
    contentStyleCounts: { Sung: 2, Spoken: 0, Guitar: 0, Mixed: 0, Unknown: 0, Instrumental: 0 },
    componentCounts: {
      ...{ singing_vocal: 1, humming: 0, spoken_voice: 0, guitar: 2, keyboard: 0, drums: 0, music: 0 },
    },
    wordCountBuckets: { '0': 1, '1-10': 1, '11-50': 0, '51-200': 0, '201+': 1 },
    titlesAccepted: 0,
    titlesEdited: 1,
  })
  expect(validateTelemetryPayload(usageReport({ snapshot }))).toMatchObject({ payload: { snapshot } })
})

test('an empty library has all the same fields', async () => {
  const snapshot = await snapshotOf(openTestIndex(), [])
  const { contentStyleCounts, componentCounts, wordCountBuckets, ...counts } = snapshot
  const all = [contentStyleCounts, componentCounts, wordCountBuckets, counts].flatMap(Object.values)
  // Six styles, seven components, five buckets and nine plain counts. A set holding just 0 also
  // rules out null and NaN, which a sum over no rows might let in.
  expect([all.length, new Set(all)]).toEqual([6 + 7 + 5 + 9, new Set([0])])
})
