/*
 * Checks which words stand when a machine, the user and a sync from another device write the
 * transcript of the same recording one after the other, and which ops are queued for the phone.
 * Its core is a table: each case takes a new index, makes one named write, notes the last op
 * number, makes a second write, and compares the answer, the row in force and the ops queued
 * since. The tests after the table cover what its rows can't show: how waiting ops replace one
 * another, timings, chords, tags, recordings whose words aren't sent, and damaged lists.
 */
import type { Database } from 'better-sqlite3'
import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import type { TranscriptRow } from '../shared/transcript.ts'
import { upsertAnalysis } from './analyses.ts'
import { getRecordingLabelsByIds } from './labels.ts'
import { upsertTranscript } from './machineTranscripts.ts'
import { lastOpNumber, listOutboxOps, markOutboxOpsPublished, withoutOutboxEmission } from './outbox.ts'
import { upsertSyncedTranscript } from './syncedTranscripts.ts'
import { getTranscript, isUserWrittenTranscript, listReadyTranscriptsForGrouping } from './transcripts.ts'
import {
  clearUserTranscript,
  protectUserWrittenTranscript,
  releaseUserWrittenTranscript,
  resetUserTranscript,
  updateUserTranscript,
  withdrawTranscript,
} from './userTranscripts.ts'

/**
 * Takes a single digit: at(4) is 10:04, but at(10) would give the malformed 10:010.
 */
const at = (minute: number) => `2026-05-01T10:0${minute}:00.000Z`
/**
 * The line's position serves as its time: the lines "old" and "lines" get t 0 and 1.
 */
const lines = (text: string) => text.split('\n').map((line, t) => ({ t, text: line }))

/**
 * Empty text gets no segments, as splitting it would still yield one blank line. The default time,
 * minute 5, is what the synced writes are measured against.
 */
const heard = (text: string, change: Partial<TranscriptRow> = {}) => ({
  sourceId: 'a',
  text,
  segments: text ? lines(text) : [],
  sampleStartSeconds: 0,
  sampleSeconds: 30,
  isPartial: false,
  userEdited: false,
  speechKind: null,
  vocalsSeparated: false,
  transcribeBackend: 'whisper',
  transcribeModel: 'small',
  transcribedAt: at(5),
  status: 'ready' as const,
  error: null,
  ...change,
})

/**
 * What a write returns matters too: the table compares it with the case's answer.
 */
type Write = (index: Database, force: boolean) => unknown

const machine =
  (text: string, change: Partial<TranscriptRow> = {}): Write =>
  (index, force) =>
    upsertTranscript(index, heard(text, change), { force })

/**
 * The minute decides against a machine's row of minute 5: minute 4 is skipped as older, while on a
 * tie the incoming row is written. Words that the phone's user edited get over a machine's row
 * even at minute 4.
 */
const synced =
  (text: string, minute: number, userEdited = false, status: TranscriptRow['status'] = 'ready'): Write =>
  (index, force) =>
    upsertSyncedTranscript(index, heard(text, { transcribedAt: at(minute), userEdited, status }), { force })

/**
 * The update returns the row. It's dropped here, as a case without an answer expects undefined.
 */
const user = (text: string) => (index: Database) => void updateUserTranscript(index, 'a', lines(text))

/**
 * The names stay literal types, so a misspelt one in the table doesn't compile. It also lets the
 * writes that take no force be called with the index alone.
 */
const WRITES = {
  nothing: () => undefined,
  'machine old': machine('old'),
  'machine new': machine('new'),
  'machine mine': machine('mine'),
  'machine sample': machine('new', { isPartial: true }),
  'machine hears nothing': machine(''),
  'machine fails': machine('', { status: 'failed', error: 'no audio' }),
  'user writes': user('mine'),
  'user edits': (index) => {
    // The machine's row has to come first: the edit then keeps whisper as its back end and "old"
    // as the original that a reset returns to. Words written from nothing have neither.
    machine('old')(index, false)
    user('mine')(index)
  },
  'user writes over silence': (index) => {
    // A ready but empty row: the user's words keep the back end whisper, yet there is no line of
    // the machine's to go back to, so a reset changes nothing.
    machine('')(index, false)
    user('mine')(index)
  },
  // As in an index that was lost and is filled again from what the devices know.
  'own words return': (index) => {
    upsertSyncedTranscript(index, heard('mine', { userEdited: true, transcribeBackend: 'user' }))
    user('mine, better')(index)
  },
  'user releases': (index) => {
    user('mine')(index)
    // The words stay the same, but their back end becomes user-kept, which lets a forced
    // transcript replace them.
    releaseUserWrittenTranscript(index, 'a')
  },
  'phone earlier': synced('phone', 4),
  'phone same time': synced('phone', 5),
  'phone user earlier': synced('phone', 4, true),
  'phone user clears': synced('', 4, true),
  'phone user over a failure': synced('phone', 4, true, 'failed'),
  reset: (index) => void resetUserTranscript(index, 'a'),
  clear: (index) => clearUserTranscript(index, 'a'),
  'user clears': (index) => withdrawTranscript(index, 'a'),
  'cleared machine': (index) => {
    // Clearing leaves a trace that later writes meet: the phone's words of minute 5 are answered
    // with "skipped-local-edit", though getTranscript finds nothing.
    machine('old')(index, false)
    withdrawTranscript(index, 'a')
  },
} satisfies Record<string, Write>

/**
 * An empty or absent text is left out of the string, so a revert reads "transcript.revert" and the
 * sending of cleared words just "transcript.set".
 */
const queued = (index: Database, since = 0) =>
  listOutboxOps(index)
    .filter(({ id }) => id > since)
    .map(({ type, payload }) => [type, payload.text].filter(Boolean).join(' '))

/** Who the words belong to, the words, and the machine's behind them. */
function inForce(index: Database) {
  const row = getTranscript(index, 'a')
  // Null stands for cleared words as well as for a missing row.
  if (!row) return null
  // The failure is asked for first, since a failed row can be marked as edited too: the phone
  // user's words over a failure read 'failed "phone" over ""', not 'whisper "phone" over ""'.
  const kind = row.status === 'failed' ? 'failed' : row.userEdited ? row.transcribeBackend : 'machine'
  return `${kind} "${row.text}" over "${row.originalText}"`
}

/**
 * Without an answer, the second write has to return undefined. The synced writes are those that
 * say what became of them.
 */
type Case = [
  stored: keyof typeof WRITES,
  write: keyof typeof WRITES,
  force: '' | 'forced',
  after: string | null,
  ops: string[],
  answer?: string,
]

/**
 * What follows "over" tells an edit from words written from nothing: EDITED has "old" to return
 * to, MINE has nothing.
 */
const MINE = 'user "mine" over ""'
const EDITED = 'whisper "mine" over "old"'
const RELEASED = 'user-kept "mine" over ""'
const NEW = 'machine "new" over "new"'
const SAME = 'machine "mine" over "mine"'
const PHONE = 'machine "phone" over "phone"'

// With "user edits" and a forced "machine new", a revert goes out before the new text, since a
// device that still held the user's words would let them outrank the machine's. A sample replaces
// the words here too, but sends the revert alone, as partial words aren't published. Failures and
// silence don't replace the user's words even when forced.
test.each<Case>([
  ['nothing', 'machine new', '', NEW, ['transcript.set new']],
  ['nothing', 'machine sample', '', NEW, []],
  ['nothing', 'machine hears nothing', '', 'machine "" over ""', []],
  ['nothing', 'user writes', '', MINE, ['transcript.set mine']],
  ['nothing', 'phone user earlier', '', 'whisper "phone" over ""', [], 'written'],
  ['machine fails', 'machine new', '', NEW, ['transcript.set new']],
  ['machine fails', 'user writes', '', MINE, ['transcript.set mine']],
  ['machine fails', 'phone earlier', '', PHONE, [], 'written'],
  ['machine old', 'machine new', '', NEW, ['transcript.set new']],
  ['machine old', 'machine fails', '', 'failed "" over ""', []],
  ['machine old', 'user writes', '', EDITED, ['transcript.set mine']],
  ['machine old', 'phone earlier', '', 'machine "old" over "old"', [], 'skipped-newer-local'],
  ['machine old', 'phone earlier', 'forced', PHONE, [], 'written'],
  ['machine old', 'phone same time', '', PHONE, [], 'written'],
  ['machine old', 'phone user earlier', '', 'whisper "phone" over "old"', [], 'written'],
  ['user edits', 'machine new', '', EDITED, []],
  ['user edits', 'machine new', 'forced', NEW, ['transcript.revert', 'transcript.set new']],
  ['user edits', 'machine mine', 'forced', SAME, ['transcript.revert', 'transcript.set mine']],
  ['user edits', 'machine sample', 'forced', NEW, ['transcript.revert']],
  ['user edits', 'machine fails', 'forced', EDITED, []],
  ['user edits', 'machine hears nothing', 'forced', EDITED, []],
  ['user edits', 'user writes', '', EDITED, ['transcript.set mine']],
  ['user edits', 'phone user earlier', '', EDITED, [], 'skipped-local-edit'],
  ['user edits', 'phone earlier', 'forced', PHONE, [], 'written'],
  ['user edits', 'reset', '', 'machine "old" over "old"', ['transcript.revert']],
  ['user edits', 'clear', '', null, []],
  ['user writes', 'machine new', 'forced', MINE, []],
  ['user writes', 'phone same time', '', MINE, [], 'skipped-local-edit'],
  ['user writes', 'reset', '', MINE, []],
  ['user writes over silence', 'reset', '', 'whisper "mine" over ""', []],
  ['user releases', 'reset', '', RELEASED, []],
  ['own words return', 'reset', '', 'user "mine, better" over ""', []],
  ['phone user earlier', 'reset', '', 'whisper "phone" over ""', []],
  ['user releases', 'machine new', '', RELEASED, []],
  ['user releases', 'machine new', 'forced', NEW, ['transcript.revert', 'transcript.set new']],
  ['user releases', 'machine fails', 'forced', RELEASED, []],
  ['user releases', 'machine hears nothing', 'forced', RELEASED, []],
  ['phone user over a failure', 'machine new', '', 'failed "phone" over ""', []],
  ['phone user over a failure', 'machine new', 'forced', NEW, ['transcript.revert', 'transcript.set new']],
  ['phone user earlier', 'user clears', '', null, ['transcript.set']],
  ['cleared machine', 'user clears', '', null, []],
  ['cleared machine', 'machine new', '', NEW, ['transcript.revert', 'transcript.set new']],
  ['cleared machine', 'machine sample', '', null, []],
  ['cleared machine', 'machine hears nothing', 'forced', null, []],
  ['cleared machine', 'user writes', '', MINE, ['transcript.set mine']],
  ['cleared machine', 'phone same time', '', null, [], 'skipped-local-edit'],
  ['phone user clears', 'machine new', 'forced', NEW, ['transcript.revert', 'transcript.set new']],
  ['machine old', 'reset', '', 'machine "old" over "old"', []],
])('over %s, %s %s: %s stands, and the phone is told %j', (stored, write, force, after, ops, answer) => {
  const index = openTestIndex()
  WRITES[stored](index, false)
  // Taken between the two writes, so that the ops of the first don't count.
  const known = lastOpNumber(index)
  // The second write happens inside this expectation, so it has to stay ahead of the two that look
  // at the result.
  expect(WRITES[write](index, force === 'forced')).toBe(answer)
  expect(inForce(index)).toBe(after)
  expect(queued(index, known)).toEqual(ops)
})

test('however often words are saved, one text of the user’s and one of a machine’s wait for the phone', () => {
  const index = openTestIndex()
  // This op has to survive all that follows, as one text takes the place of another only within
  // the same recording.
  upsertTranscript(index, heard('elsewhere', { sourceId: 'b' }))
  // "new" takes the place of "old", and "mi" that of "m", but the machine's text and the user's
  // don't displace each other.
  for (const text of ['old', 'new']) machine(text)(index, false)
  for (const text of ['m', 'mi']) user(text)(index)
  expect(queued(index)).toEqual(['transcript.set elsewhere', 'transcript.set new', 'transcript.set mi'])
  // The revert has to stand before the words typed after it, or it would take them away again on
  // the phone. "mi" is gone from the queue in the end, while "new" still waits, since a revert
  // concerns only the user's text.
  resetUserTranscript(index, 'a')
  for (const text of ['min', 'mine']) user(text)(index)
  const waiting = [
    'transcript.set elsewhere',
    'transcript.set new',
    'transcript.revert',
    'transcript.set mine',
  ]
  expect(queued(index)).toEqual(waiting)

  // What queues nothing takes the place of nothing.
  user('')(index)
  // With emission off no op comes of this edit, so dropping the waiting "mine" for it would leave
  // the phone without the user's words.
  withoutOutboxEmission(() => user('told by a peer')(index))
  expect(queued(index)).toEqual(waiting)

  // A publish has them in hand, and they may have reached the log.
  markOutboxOpsPublished(
    index,
    listOutboxOps(index).map(({ id }, at) => ({ id, seq: at + 1 })),
  )
  // The published "mine" stays listed and "mine, b" is queued behind it as a new op. "mine,
  // better" then takes the place of "mine, b" alone.
  for (const text of ['mine, b', 'mine, better']) user(text)(index)
  expect(queued(index)).toEqual([...waiting, 'transcript.set mine, better'])
})

test('released words that nothing replaced are protected again; a machine’s row is no one’s to protect', () => {
  const index = openTestIndex()
  WRITES['user releases'](index)
  // Released words are still the user's, but with the back end user-kept they no longer count as
  // written by the user from nothing.
  expect(isUserWrittenTranscript(getTranscript(index, 'a'))).toBe(false)
  protectUserWrittenTranscript(index, 'a')
  // Forced, this would replace words that are still released. That "mine" stands shows that the
  // protection is back.
  machine('new')(index, true)
  expect([inForce(index), isUserWrittenTranscript(getTranscript(index, 'a'))]).toEqual([MINE, true])

  upsertTranscript(index, heard('old', { sourceId: 'b' }))
  // Releasing must touch only words that the user wrote from nothing. If it changed the back end
  // here, a machine's row would pass for the user's.
  releaseUserWrittenTranscript(index, 'b')
  expect(getTranscript(index, 'b')?.transcribeBackend).toBe('whisper')
  // A reset without any row is an error, not a silent success.
  expect(() => resetUserTranscript(index, 'c')).toThrow('No transcript to reset')
})

test('an edit keeps timings, chords and styles, and a reset brings back the machine’s own lines', () => {
  const index = openTestIndex()
  const words = [{ text: 'old', start: 0.5, end: 1 }]
  upsertTranscript(index, heard('old\nlines', { words, speechKind: 'lyrics' }))
  const mine = [{ t: 1, text: 'mine', chords: '  Am', marks: [{ start: 0, end: 4, style: 'bold' as const }] }]
  // The kind passed here has no say, as the row already has "lyrics". The time stays at minute 5,
  // so an edit doesn't pass for a newer transcription.
  const edited = updateUserTranscript(index, 'a', mine, { speechKindIfNew: 'speech' })
  expect(edited).toMatchObject({ segments: mine, words, speechKind: 'lyrics', transcribedAt: at(5) })
  expect(resetUserTranscript(index, 'a')).toMatchObject({ segments: lines('old\nlines'), userEdited: false })
  // The phone's row comes without word timings, and those of the replaced words mustn't stay
  // behind beside another text.
  synced('phone', 6)(index, false)
  expect(getTranscript(index, 'a')?.words).toBeNull()
})

test('words of phone recordings and words-only tracks are not sent', () => {
  const index = openTestIndex()
  for (const sourceId of ['phone:1', 'note:1']) {
    // The second round forces a machine's sample over the user's edit. For an ordinary recording
    // that queues a revert, but here even that has to stay away.
    for (const isPartial of [false, true]) {
      upsertTranscript(index, heard('old', { sourceId, isPartial }), { force: true })
      updateUserTranscript(index, sourceId, lines('mine'))
    }
  }
  expect(queued(index)).toEqual([])
  // Taking the user's words back is another matter: the phone would send them again.
  resetUserTranscript(index, 'phone:1')
  expect(queued(index)).toEqual(['transcript.revert'])
})

test('a new transcript brings the tags of what was heard up to date, whoever made it', () => {
  const index = openTestIndex()
  const tagged = (sourceId: string) => getRecordingLabelsByIds(index, [sourceId]).get(sourceId)?.tags
  for (const sourceId of ['a', 'b']) {
    upsertAnalysis(index, {
      sourceId,
      contentStyle: 'Sung',
      confidence: 0.9,
      evidenceJson: '{"components":[{"label":"Guitar","confidence":0.9,"frameFraction":0.8}]}',
      description: null,
      analyzerVersion: '1',
      status: 'ready',
      error: null,
      suggestedCategory: null,
    })
    // Without any labels left, the tags found below can only come from the transcript writes.
    index.exec('DELETE FROM recording_labels')
  }
  // Recording a gets its words from the machine and b from a sync, as each of the two paths has to
  // refresh the tags by itself.
  machine('old')(index, false)
  upsertSyncedTranscript(index, heard('old', { sourceId: 'b' }))
  expect([tagged('a'), tagged('b')]).toEqual([['guitar'], ['guitar']])
})

test('a row with damaged lists is read as far as it goes', () => {
  const index = openTestIndex()
  machine('old')(index, false)
  // A failed row, which the list for grouping has to leave out at the end.
  upsertTranscript(index, heard('', { sourceId: 'b', status: 'failed' }))
  // There is no WHERE clause, so both rows are damaged.
  const damage = index.prepare(
    'UPDATE transcripts SET segments_json = ?, original_segments_json = ?, words_json = ?',
  )
  // An object where a list belongs reads as no lines, while an empty original and an empty list of
  // words both read as null.
  damage.run('{}', '', '[]')
  expect(getTranscript(index, 'a')).toMatchObject({ segments: [], originalSegments: null, words: null })
  // None of this parses. The original is the same string as the segments and so shares their empty
  // list instead of being null. The text has a column of its own and survives.
  damage.run('[{', '[{', '[{')
  const damaged = { text: 'old', segments: [], originalSegments: [], words: null }
  expect(getTranscript(index, 'a')).toMatchObject(damaged)
  const ready = { text: 'old', speechKind: null, segments: [] }
  expect(listReadyTranscriptsForGrouping(index)).toEqual(new Map([['a', ready]]))
})
