/*
 * Pins down how a memo record and its index rows become the one record the window gets: which
 * title and category win, what a failed or damaged analysis still yields, and what clips and takes
 * show of their parents. The tests share one unnamed memo, one analysis and a builder of title
 * suggestions, and vary a single part at a time.
 */
import { expect, test } from 'vitest'
import { DEFAULT_RECORDING_LABELS } from '../database/labels.ts'
import type { TitleSuggestionRow } from '../shared/displayTitle.ts'
import { analysisFromRow, snippetOriginFrom, takeOriginFrom, toApiRecording } from './apiRecording.ts'

const STAMP = '2026-07-25T15:44:06Z'

/**
 * The title equals the recording time, which is how an unnamed memo looks. The colon in the id and
 * the capitals in the file's extension exercise the URL encoding and the lower-casing.
 */
const memo = {
  sourceId: 'composite:1f',
  deviceId: 'mac-synced-store',
  title: STAMP,
  recordedAt: STAMP,
  durationSeconds: 12,
  originalRelativePath: 'Ideas/Harbour.M4A',
  resolvedBackupPath: null,
  fileSizeBytes: null,
  deleted: false,
  rawMetadata: { ZENCRYPTEDTITLE: STAMP, ZCUSTOMLABELFORSORTING: 'Kitchen' },
}

const title = (
  suggestedTitle: string,
  status: TitleSuggestionRow['status'] = 'ready',
): TitleSuggestionRow => ({
  sourceId: memo.sourceId,
  originalTitle: STAMP,
  suggestedTitle,
  transcript: null,
  sampleStartSeconds: 0,
  sampleSeconds: 12,
  transcribeBackend: 'local',
  transcribeModel: 'base',
  llmProvider: null,
  llmModel: null,
  latencyMs: 1,
  estimatedCostUsd: 0,
  suggestedAt: STAMP,
  status,
  error: null,
  userEdited: false,
})

/**
 * The evidence can't be parsed, which the test of damaged evidence relies on. With no suggested
 * category, the category has to come from the style: 'Sung' gives 'Lyric'.
 */
const analysis = {
  sourceId: memo.sourceId,
  contentStyle: 'Sung',
  confidence: 0.8,
  evidenceJson: 'no JSON',
  description: 'Singing',
  analyzerVersion: '1',
  analyzedAt: STAMP,
  status: 'ready',
  error: null,
  suggestedCategory: null,
} as const

test('a memo that nobody named goes by its timestamp, and says what Voice Memos calls it', () => {
  expect(toApiRecording(memo)).toMatchObject({
    originalTitle: STAMP,
    title: STAMP,
    voiceMemosName: 'Kitchen',
    suggestedTitle: null,
    fileExtension: 'm4a',
    audioUrl: '/api/recordings/composite%3A1f/audio',
    category: 'Uncategorized',
    snippetOf: null,
    snippets: null,
    takeOf: null,
    familyTakesUsed: 1,
  })
  // The key is absent for ordinary recordings, not false.
  expect(toApiRecording(memo)).not.toHaveProperty('wordsOnly')
  expect(toApiRecording({ ...memo, sourceId: 'note:7' })).toHaveProperty('wordsOnly', true)
})

// A blank or failed suggestion falls back to the timestamp, while the spaces around ' Harbour '
// are kept. The row's own text and status are passed on in each case.
test.each([
  [title(' Harbour '), ' Harbour '],
  [title('  '), null],
  [title('Harbour', 'failed'), null],
])('a suggestion counts only when it is ready and says something', (row, usable) => {
  expect(toApiRecording(memo, { title: row })).toMatchObject({
    suggestedTitle: usable,
    title: usable ?? STAMP,
    titleSuggestion: { suggestedTitle: row.suggestedTitle, status: row.status },
  })
})

// A failed analysis loses its style but not a category suggested earlier. The user's choice beats
// both and is trimmed, from ' Hymn ' to 'Hymn'.
test.each([
  ['the style heard', analysis, undefined, 'Lyric', 'machine'],
  ['a failed analysis', { ...analysis, status: 'failed' as const }, undefined, 'Uncategorized', 'machine'],
  [
    'a category found before the analysis failed',
    { ...analysis, status: 'failed' as const, suggestedCategory: 'Guitar Riff' },
    undefined,
    'Guitar Riff',
    'machine',
  ],
  ['the user', analysis, ' Hymn ', 'Hymn', 'user'],
])('the category comes from %s', (_, row, chosen, category, categorySource) => {
  const labels = chosen === undefined ? null : { ...DEFAULT_RECORDING_LABELS, category: chosen }
  expect(toApiRecording(memo, { analysis: row, labels })).toMatchObject({ category, categorySource })
})

test('an analysis whose evidence is damaged is otherwise whole', () => {
  // Only the two fields read from the evidence fall back to empty values; the plain columns come
  // through.
  expect(analysisFromRow(analysis)).toMatchObject({
    components: [],
    backgroundVoice: false,
    description: 'Singing',
  })
})

test('a take keeps its family title when the first track is gone, and follows it while it is there', () => {
  const take = {
    sourceId: 'take:2',
    familySourceId: 'A',
    recordedFromSourceId: 'A',
    takeNumber: 2,
    familyTitle: 'Harbour',
    recordedAt: STAMP,
    familyName: 'Harbour — Take 2',
  }
  // With no first track the title noted in the take is used. The take's own title equals its
  // family name, so it still counts as named by the family.
  expect(takeOriginFrom(take, null, 'Harbour — Take 2')).toMatchObject({
    familyTitle: 'Harbour',
    familyPresent: false,
    familyNamed: true,
  })
  // The listed track's new title wins over the noted 'Harbour', and 'The loud one' differs from
  // the family name, so the user has named this take.
  expect(takeOriginFrom(take, { title: 'Quay' }, 'The loud one')).toMatchObject({
    familyTitle: 'Quay',
    familyPresent: true,
    familyNamed: false,
  })
  // A listed track without a title is present all the same, but the noted title fills in. A take
  // with no stored title counts as named by the family.
  expect(takeOriginFrom(take, { title: null }, null)).toMatchObject({
    familyTitle: 'Harbour',
    familyPresent: true,
    familyNamed: true,
  })
})

test('a clip whose parent has no date shows the one noted at the cut', () => {
  const clip = {
    sourceId: 'snip:1',
    parentSourceId: 'A',
    parentTitle: 'Harbour',
    parentRecordedAt: STAMP,
    startSeconds: 1,
    endSeconds: 2,
    createdAt: STAMP,
  }
  expect(snippetOriginFrom(clip, { recordedAt: null })).toMatchObject({
    parentRecordedAt: STAMP,
    parentPresent: true,
  })
  // A missing parent shows the same date as an undated one; only parentPresent tells them apart.
  expect(snippetOriginFrom(clip, null)).toMatchObject({ parentRecordedAt: STAMP, parentPresent: false })
})
