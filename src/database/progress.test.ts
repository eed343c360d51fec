/*
 * Fills one index on disk with recordings in different states of analysis, title and transcript,
 * then checks which of them the lists in progress.ts pick out. The rows are written once and
 * shared, so a test that adds recordings has to remove them again or come last. Each table has its
 * own fixed date, 9 January for analyses, 2 January for titles and 3 January for transcripts, and
 * the tests of failures and last changes build on that order.
 */
import { join } from 'node:path'
import type { Database } from 'better-sqlite3'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { openWorkbenchIndex } from './open.ts'
import {
  isProcessed,
  listAnalyzedSourceIds,
  listAttemptedSourceIds,
  listAwaitingTitleSourceIds,
  listFailures,
  listModifiedAt,
  listProcessedSourceIds,
  listSettledTitleSourceIds,
  listTitledSourceIds,
} from './progress.ts'

let folder: string
let index: Database

/** What the index holds of each recording: its analysis, its title, its transcript. */
const RECORDINGS = {
  done: ['ready 3', 'ready Low Tide', 'ready'],
  'older analysis': ['ready 2', 'ready  ', 'ready'],
  'all failed': ['failed 3', 'failed', 'failed'],
  'own title kept': ['ready 3', 'skipped_semantic', 'ready'],
  'lacks a title': ['failed 3', null, 'ready'],
  'lacks words and title': ['ready 3', null, 'failed'],
  'only heard': ['ready 3', null, null],
  'only titled': [null, 'ready Demo', null],
  'ready without a title': ['ready 3', 'ready', null],
  'title failed': ['ready 3', 'failed', 'ready'],
} as const

beforeAll(() => {
  folder = makeTempFolder('progress-')
  index = openWorkbenchIndex(join(folder, 'index.sqlite'))
  for (const [id, [analysis, title, transcript]] of Object.entries(RECORDINGS)) {
    if (analysis) {
      const [status, version] = analysis.split(' ')
      index
        .prepare("INSERT INTO analysis VALUES (?, 'Sung', 1, '{}', NULL, ?, '2026-01-09', ?, NULL, NULL)")
        .run(id, version, status)
    }
    if (title) {
      // Only the first space divides, so 'ready Low Tide' keeps its whole title. 'ready' followed
      // by two spaces gives a title of one space, which still counts as one, while plain 'ready'
      // gives NULL, which doesn't.
      const [, status, text] = /^(\w+)(?: (.*))?$/.exec(title) ?? []
      index
        .prepare(
          `INSERT INTO title_suggestions
             (source_id, suggested_title, status, sample_start_seconds, sample_seconds, transcribe_backend,
              transcribe_model, latency_ms, estimated_cost_usd, suggested_at)
           VALUES (?, ?, ?, 0, 0, '', '', 0, 0, '2026-01-02')`,
        )
        .run(id, text ?? null, status)
    }
    if (transcript) {
      index
        .prepare(
          `INSERT INTO transcripts
             (source_id, status, text, segments_json, sample_start_seconds, sample_seconds, is_partial,
              transcribe_backend, transcribe_model, transcribed_at)
           VALUES (?, ?, '', '[]', 0, 0, 0, '', '', '2026-01-03')`,
        )
        .run(id, transcript)
    }
  }
})
afterAll(() => {
  // Closed first, since the folder holds the open database file.
  index.close()
  removeFolder(folder)
})

// The lists are wrapped in functions because this table is built before beforeAll has opened the
// index. 'lacks words and title' isn't awaiting a title, as its transcript failed too. 'older
// analysis' isn't analysed by version 3 but is processed, which asks for no version.
test.each<[string, () => Set<string>, (keyof typeof RECORDINGS)[]]>([
  [
    'analysed',
    () => listAnalyzedSourceIds(index, '3'),
    [
      'done',
      'own title kept',
      'lacks words and title',
      'only heard',
      'ready without a title',
      'title failed',
    ],
  ],
  ['titled', () => listTitledSourceIds(index), ['done', 'older analysis', 'only titled']],
  [
    'settled',
    () => listSettledTitleSourceIds(index),
    ['done', 'older analysis', 'own title kept', 'only titled'],
  ],
  [
    'attempted',
    () => listAttemptedSourceIds(index),
    ['done', 'older analysis', 'all failed', 'own title kept', 'ready without a title', 'title failed'],
  ],
  ['awaiting a title', () => listAwaitingTitleSourceIds(index), ['lacks a title', 'title failed']],
  ['processed', () => listProcessedSourceIds(index), ['done', 'older analysis', 'own title kept']],
])('%s', (_, list, expected) => {
  // The queries promise no order, so both sides are sorted.
  expect([...list()].sort()).toEqual([...expected].sort())
})

test('a recording that the user named and nobody has written down yet is no finished try', () => {
  // Copies the analysis of 'done' and adds a title by the user, with no transcript in either
  // table: the state of a recording cut off between listening and writing down.
  index.exec(`
    INSERT INTO analysis SELECT 'named', content_style, confidence, evidence_json, description, analyzer_version,
      analyzed_at, 'ready', error, suggested_category FROM analysis WHERE source_id = 'done';
    INSERT INTO title_suggestions (source_id, suggested_title, status, sample_start_seconds, sample_seconds,
      transcribe_backend, transcribe_model, latency_ms, estimated_cost_usd, suggested_at, user_edited)
      VALUES ('named', 'Harbour', 'ready', 0, 0, '', '', 0, 0, '2026-01-02', 1);
  `)
  expect(listAttemptedSourceIds(index).has('named')).toBe(false)
  // The exception covers only a ready analysis. Once that has failed, the recording counts as
  // tried even without words.
  index.exec("UPDATE analysis SET status = 'failed' WHERE source_id = 'named'")
  expect(listAttemptedSourceIds(index).has('named')).toBe(true)
  // Left in place, the failed analysis would turn up among the failures in the next test.
  for (const table of ['analysis', 'title_suggestions']) {
    index.exec(`DELETE FROM ${table} WHERE source_id = 'named'`)
  }
})

test('failures are told once for each recording, the longest ago first', () => {
  index.exec("UPDATE title_suggestions SET error = 'No title' WHERE source_id = 'title failed'")
  index.exec("UPDATE transcripts SET error = 'No words' WHERE source_id = 'all failed'")
  // 'all failed' failed in three tables but comes once, with the latest of its dates, 9 January.
  // 'lacks a title' has the same date and follows by id. Errors that are NULL are joined in as
  // empty text, so 'No words' is only looked for within the result.
  expect(listFailures(index)).toMatchObject([
    { sourceId: 'title failed', error: 'No title', failedAt: '2026-01-02' },
    { sourceId: 'lacks words and title', failedAt: '2026-01-03' },
    { sourceId: 'all failed', error: expect.stringContaining('No words'), failedAt: '2026-01-09' },
    { sourceId: 'lacks a title', failedAt: '2026-01-09' },
  ])
})

test('one recording is processed or not just as the whole library tells', () => {
  const processed = listProcessedSourceIds(index)
  // The id is passed as the message, so a failure names the recording.
  for (const id of Object.keys(RECORDINGS)) expect(isProcessed(index, id), id).toBe(processed.has(id))
})

test('the last change is the latest of what people see change', () => {
  index.exec(`
    INSERT INTO recording_labels (source_id, updated_at) VALUES ('done', '2026-01-05'), ('all failed', '2026-01-01');
    INSERT INTO recording_state VALUES ('archived', 'trashed', '2026-01-07');
  `)
  // For 'done' the label of 5 January beats the transcript of the 3rd; for 'all failed' the label
  // of the 1st loses to it. 'archived' is known only from its state, and that is enough to be
  // listed.
  const modifiedAt = listModifiedAt(index)
  expect(Object.fromEntries(modifiedAt)).toMatchObject({
    done: '2026-01-05',
    'all failed': '2026-01-03',
    'only titled': '2026-01-02',
    archived: '2026-01-07',
  })
  // It has nothing but an analysis, which isn't among the changes that are counted. That's also
  // why 'all failed' stays at 3 January, though its analysis is of the 9th.
  expect(modifiedAt.has('only heard')).toBe(false)
})
