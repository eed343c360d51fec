/*
 * Runs the label functions on a fresh index for each test and looks at what is stored for the
 * recording `a`, mostly next to what was queued in the outbox. Changes by the user merge into the
 * stored row and may queue ops. Analyses only renew the derived tags and must queue nothing, which
 * the tests show by counting the ops before and after.
 */
import type { Database } from 'better-sqlite3'
import { beforeEach, expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import { getAnalysis, type NewAnalysis, updateAnalysisSuggestedCategory, upsertAnalysis } from './analyses.ts'
import {
  DEFAULT_RECORDING_LABELS,
  getRecordingLabelsByIds,
  type RecordingLabelsPatch,
  setRecordingLabels,
} from './labels.ts'
import { countOutboxOps, listOutboxOps } from './outbox.ts'

let index: Database

beforeEach(() => {
  index = openTestIndex()
})

const labels = () => getRecordingLabelsByIds(index, ['a']).get('a')
/**
 * Flattens each op to its type and payload values, so a note of one space reads as `note.set`
 * followed by two spaces.
 */
const queued = () =>
  listOutboxOps(index).map(({ type, payload }) => [type, ...Object.values(payload)].join(' '))

const FULL: RecordingLabelsPatch = {
  sourceId: 'a',
  category: 'Lyric',
  tags: ['Keepers', 'demo'],
  reviewed: true,
  rating: 7,
  note: 'Try in D',
  trimStartSeconds: 1.5,
  trimEndSeconds: 9,
}

test('a first label leaves the rest at its defaults', () => {
  setRecordingLabels(index, [{ sourceId: 'a', reviewed: true }])
  expect(labels()).toEqual({ ...DEFAULT_RECORDING_LABELS, reviewed: true })
  expect(queued()).toEqual(['reviewed.set true'])
})

test('null clears the rating and the trims, and keeps everything else', () => {
  setRecordingLabels(index, [FULL])
  // Without its `sourceId` the patch has just the shape that labels are read back in.
  const { sourceId, ...before } = FULL
  setRecordingLabels(index, [{ sourceId, rating: null }])
  expect(labels()).toEqual({ ...before, rating: null })
  // A null here falls through `??` to the stored value for the first four fields, while the trims
  // take it as their new value.
  setRecordingLabels(index, [
    {
      sourceId,
      category: null,
      tags: null,
      reviewed: null,
      note: null,
      trimStartSeconds: null,
      trimEndSeconds: null,
    },
  ])
  expect(labels()).toEqual({ ...before, rating: null, trimStartSeconds: null, trimEndSeconds: null })
})

test('the phone hears of tags, notes and reviews, not of case, category, rating or trims', () => {
  setRecordingLabels(index, [{ sourceId: 'a', tags: ['Keepers', 'sung'] }])
  // The first call queues ops of its own; the count lets the `slice` below leave them out.
  const before = countOutboxOps(index)
  // `keepers` differs from the stored `Keepers` only in case, `sung` goes and `Mined` comes, yet
  // `chorus` is the one tag that queues an op.
  setRecordingLabels(index, [
    { sourceId: 'a', tags: ['keepers', 'chorus', 'Mined'] },
    { sourceId: 'a', category: 'Other', rating: 3, trimStartSeconds: 2 },
    { sourceId: 'a', note: ' ' },
  ])
  expect(queued().slice(before)).toEqual(['tag.add chorus', 'note.set  '])
  expect(labels()).toMatchObject({ tags: ['keepers', 'chorus', 'Mined'], category: 'Other', rating: 3 })
})

test('one patch that fails takes the whole call back, its ops too', () => {
  // The trigger lets `a` through and refuses `b`, so the first patch and its ops are already
  // written when the second fails.
  index.exec(`CREATE TRIGGER refuse BEFORE INSERT ON recording_labels WHEN NEW.source_id = 'b'
              BEGIN SELECT RAISE(ABORT, 'refused'); END`)
  expect(() => setRecordingLabels(index, [FULL, { ...FULL, sourceId: 'b' }])).toThrow('refused')
  expect(labels()).toBeUndefined()
  expect(countOutboxOps(index)).toBe(0)
})

test('unreadable columns read as nothing', () => {
  setRecordingLabels(index, [FULL])
  // Three kinds of bad value: JSON that is cut short, a rating that isn't whole, and a number too
  // large for SQLite, which it stores as infinity.
  index.exec("UPDATE recording_labels SET tags_json = '{', rating = 3.5, trim_end_seconds = 9e999")
  expect(labels()).toMatchObject({ tags: [], rating: null, trimStartSeconds: 1.5, trimEndSeconds: null })
  index.exec(`UPDATE recording_labels SET tags_json = '["one", 2, "three"]'`)
  expect(labels()?.tags).toEqual(['one', 'three'])
})

const analysis = (...heard: string[]): NewAnalysis => ({
  sourceId: 'a',
  contentStyle: 'Sung',
  confidence: 0.8,
  evidenceJson: JSON.stringify({ components: heard.map((label) => ({ label })) }),
  description: null,
  analyzerVersion: '3',
  status: 'ready',
  error: null,
})
const FAILED: NewAnalysis = {
  ...analysis(),
  contentStyle: 'Unknown',
  evidenceJson: '{}',
  status: 'failed',
  error: 'No audio',
}

test("every analysis renews the tags of what was heard, behind the user's own, and tells nobody", () => {
  // `Wind` gives no tag, so not even an empty row is made.
  upsertAnalysis(index, analysis('Wind'))
  expect(labels()).toBeUndefined()

  upsertAnalysis(index, analysis('Guitar'))
  expect(labels()).toEqual({ ...DEFAULT_RECORDING_LABELS, tags: ['guitar'] })

  // `guitar` and `TEXT` count as derived tags even when they come in the user's list. The next
  // analysis hears singing and a guitar, so `TEXT` goes and `guitar` moves behind `Hold`.
  setRecordingLabels(index, [{ sourceId: 'a', tags: ['guitar', 'Hold', 'TEXT'], note: 'Mine' }])
  const before = countOutboxOps(index)
  upsertAnalysis(index, analysis('Singing vocal', 'Guitar'))
  expect(labels()).toMatchObject({ tags: ['Hold', 'sung', 'guitar'], note: 'Mine' })

  // No real time looks like this, so the marker survives only if the same analysis, run again,
  // leaves the row alone.
  index.exec("UPDATE recording_labels SET updated_at = 'untouched'")
  upsertAnalysis(index, analysis('Singing vocal', 'Guitar'))
  expect(index.prepare('SELECT updated_at FROM recording_labels').pluck().get()).toBe('untouched')

  // An analysis that isn't `ready` counts as having heard nothing, which takes the derived tags
  // away and leaves the user's.
  upsertAnalysis(index, FAILED)
  expect(labels()?.tags).toEqual(['Hold'])
  expect(countOutboxOps(index)).toBe(before)
})

test('a suggested category outlives an analysis that brings none', () => {
  upsertAnalysis(index, { ...analysis('Guitar'), suggestedCategory: 'Lyric' })
  // `FAILED` has no `suggestedCategory` at all, and that keeps the stored one. Clearing it takes
  // the explicit null below.
  upsertAnalysis(index, FAILED)
  expect(getAnalysis(index, 'a')).toMatchObject({ ...FAILED, suggestedCategory: 'Lyric' })
  updateAnalysisSuggestedCategory(index, 'a', null)
  expect(getAnalysis(index, 'a')?.suggestedCategory).toBeNull()
})
