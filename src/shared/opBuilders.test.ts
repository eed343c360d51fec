/*
 * Checks what the op builders let out of stored rows and labels: which ops come, in which order,
 * and with which payload. The rows are plain literals, so each test varies one of them and
 * compares the ops that are built. Nothing is sent or stored here.
 */
import { expect, test } from 'vitest'
import { labelChangeOps, recordingCreatedOp, titleOps, transcriptSetOp } from './opBuilders.ts'
import type { TranscriptRow } from './transcript.ts'

const nothing = { tags: [], reviewed: false, note: '' }

// Tags are compared in lower case, so "keepers" and "Keepers" are the same and give no op. Of
// "rock" and "Rock" the later spelling overwrites the earlier under their common key.
test.each([
  ['a change of case', { tags: ['keepers'] }, { tags: ['Keepers'] }, []],
  ['tags that stay on this Mac', { tags: ['Sung'] }, { tags: ['drums', 'mined'] }, []],
  [
    'new tags first, then those taken off',
    { tags: ['demo', 'sung'] },
    { tags: ['Hold', 'chorus'] },
    ['tag.add Hold', 'tag.add chorus', 'tag.remove demo'],
  ],
  ['one tag spelled twice, by its later form', {}, { tags: ['rock', 'Rock'] }, ['tag.add Rock']],
  [
    'note, then review flag',
    { reviewed: true },
    { note: ' ', tags: ['demo'] },
    ['tag.add demo', 'note.set  ', 'reviewed.set false'],
  ],
])('label ops: %s', (_, before, after, expected) => {
  const ops = labelChangeOps('take:1', { before: { ...nothing, ...before }, after: { ...nothing, ...after } })
  // Each op becomes its type, a space and its payload's only value. A note of one space therefore
  // reads "note.set" with two spaces after it.
  expect(ops.map(({ type, payload }) => `${type} ${Object.values(payload)}`)).toEqual(expected)
})

test('chords, styles and the words the user replaced stay on this Mac', () => {
  // Chords, marks, the original words, `vocalsSeparated` and the word times are filled in on
  // purpose: toEqual fails if any of them gets into the payload.
  const row: TranscriptRow = {
    sourceId: 'take:1',
    text: 'Hello',
    segments: [{ t: 1.5, text: 'Hello', chords: 'Am', marks: [{ start: 0, end: 5, style: 'bold' }] }],
    originalText: 'Yellow',
    originalSegments: [{ t: 1.5, text: 'Yellow' }],
    sampleStartSeconds: 0,
    sampleSeconds: 12,
    isPartial: false,
    userEdited: true,
    speechKind: 'lyrics',
    vocalsSeparated: true,
    transcribeBackend: 'whisper',
    transcribeModel: 'base',
    transcribedAt: '2026-03-01T10:00:00.000Z',
    status: 'ready',
    error: null,
    words: [{ text: 'Hello', start: 1.5, end: 2 }],
  }
  expect(transcriptSetOp('take:1', row).payload).toEqual({
    text: 'Hello',
    segments: [{ t: 1.5, text: 'Hello' }],
    transcribeBackend: 'whisper',
    transcribeModel: 'base',
    transcriptStatus: 'ready',
    transcriptError: null,
    isPartial: false,
    speechKind: 'lyrics',
    sampleStartSeconds: 0,
    sampleSeconds: 12,
    userEdited: true,
    transcribedAt: '2026-03-01T10:00:00.000Z',
  })
})

test('a stored title travels with its model, unless the user typed it', () => {
  const row = {
    status: 'ready' as const,
    suggestedTitle: 'River Song',
    userEdited: false,
    llmProvider: 'local',
    llmModel: 'small',
    suggestedAt: '2026-03-01T10:00:00.000Z',
  }
  const machine = {
    title: 'River Song',
    titleSource: 'local',
    titleProvider: 'local',
    titleModel: 'small',
    suggestedAt: row.suggestedAt,
  }
  const payloads = (change: Partial<typeof row>) =>
    titleOps('take:1', { ...row, ...change }).map((op) => op.payload)
  expect(payloads({})).toEqual([machine])
  // The row still names its provider and model; a typed title must travel with null for both.
  expect(payloads({ userEdited: true })).toEqual([
    { ...machine, titleSource: 'user', titleProvider: null, titleModel: null },
  ])
  // A blank title gives no op at all, rather than one that would set an empty title.
  expect(payloads({ suggestedTitle: ' ' })).toEqual([])
  // The status decides too: a failed row gives nothing, though it still holds a title.
  expect(titleOps('take:1', { ...row, status: 'failed' })).toEqual([])
})

test('a recording without a name is announced without the key, and without capture facts by null', () => {
  const facts = { recordedAt: null, durationSeconds: 3, fileSizeBytes: null, deviceUdid: 'mac:a' }
  const { payload } = recordingCreatedOp('take:1', { ...facts, title: null })
  // toStrictEqual, unlike toEqual, also fails on a `title` key that is there but undefined.
  expect(payload).toStrictEqual({ ...facts, capture: null })
  expect(recordingCreatedOp('take:1', { ...facts, title: 'Intro' }).payload.title).toBe('Intro')
})
