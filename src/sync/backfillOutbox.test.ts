/*
 * Checks which ops `backfillOutbox` and `backfillTranscripts` put into the outbox, in which order
 * and with what time. Each test gets an index of its own and fills it through the same functions
 * that record a user's edits. Those edits queue ops themselves, so a test empties the queue where
 * it wants to see the announcement alone. The stored labels, titles and words stay.
 */
import { rmSync } from 'node:fs'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { opsOf } from '../../test/syncOps.ts'
import { openTestIndex } from '../../test/testIndex.ts'
import { buildLibrarySnapshot, writeLibrarySnapshot } from '../container/librarySnapshot.ts'
import { merge } from '../container/merge.ts'
import { setRecordingLabels } from '../database/labels.ts'
import { upsertTranscript } from '../database/machineTranscripts.ts'
import { openWorkbenchIndex } from '../database/open.ts'
import { deleteOutboxOps, listOutboxOps, markAnnounced } from '../database/outbox.ts'
import { setRecordingState } from '../database/recordingState.ts'
import { updateUserTitle } from '../database/titleSuggestions.ts'
import { CONTAINER_LIBRARY_SNAPSHOT_PATH } from '../filesystem/paths.ts'
import { backfillOutbox, backfillTranscripts } from './backfillOutbox.ts'
import type { BackfillTake } from './backfillTake.ts'

const DEVICE = 'mac:1'
/**
 * A bare UUID, as Voice Memos gives its recordings, and in capitals.
 */
const MEMO = '6F1C0A52-8B0E-4C57-9D3A-0123456789AB'

let index: ReturnType<typeof openTestIndex>

beforeEach(() => {
  index = openTestIndex()
})

/**
 * With `takes` as its device a recording counts as this Mac's own. Tests that need another owner
 * replace it.
 */
const take = (sourceId: string, facts: Partial<BackfillTake> = {}): BackfillTake => ({
  sourceId,
  recordedAt: null,
  durationSeconds: 12,
  fileSizeBytes: 3400,
  audioPath: null,
  deviceId: 'takes',
  title: null,
  recorded: null,
  ...facts,
})

const transcribe = (sourceId: string, text: string, isPartial = false) =>
  upsertTranscript(index, {
    sourceId,
    text,
    isPartial,
    segments: [{ t: 0, text }],
    sampleStartSeconds: 0,
    sampleSeconds: 12,
    transcribeBackend: 'whisper',
    transcribeModel: 'small',
    status: 'ready',
    error: null,
  })

/**
 * Drops the queued ops but not what they told of, as if they had been sent already.
 */
const forgetQueue = () =>
  deleteOutboxOps(
    index,
    listOutboxOps(index).map(({ id }) => id),
  )
const queued = () => listOutboxOps(index).map(({ sourceId, type }) => `${sourceId} ${type}`)
const announce = (takes: BackfillTake[], options: Partial<Parameters<typeof backfillOutbox>[2]> = {}) =>
  backfillOutbox(index, takes, { deviceId: DEVICE, ...options })

test('a recording is announced once, with all that is known of it', () => {
  setRecordingLabels(index, [{ sourceId: 'take:1', tags: ['Keepers', 'sung'], reviewed: true }])
  updateUserTitle(index, 'take:1', 'Harbour')
  setRecordingState(index, 'take:1', 'trashed')
  // Partial words aren't announced, so no `transcript.set` is expected below.
  transcribe('take:1', 'half of it', true)
  forgetQueue()
  const capture = { audioFormat: 'aac', sampleRate: 48_000, channels: 1, bitrate: null, imported: false }
  const takes = [
    take('take:1', { recordedAt: '2026-01-02T10:00:00.000Z', title: 'New Recording' }),
    take('take:0'),
  ]
  // One op for `take:0` and five for `take:1`: its creation, one tag, the review, the title and
  // the state. Of the two tags only `Keepers` is told.
  expect(announce(takes, { capture: new Map([['take:1', capture]]) })).toEqual({
    takes: 2,
    ops: 6,
    skippedVoiceMemos: 0,
    skippedUnprocessed: 0,
  })
  // `take:0` was handed in second but comes first, since it has no recording time.
  expect(listOutboxOps(index)).toMatchObject([
    { sourceId: 'take:0', type: 'recording.created', payload: { recordedAt: null, capture: null } },
    {
      sourceId: 'take:1',
      type: 'recording.created',
      payload: {
        recordedAt: '2026-01-02T10:00:00.000Z',
        durationSeconds: 12,
        fileSizeBytes: 3400,
        deviceUdid: DEVICE,
        capture,
        title: 'New Recording',
      },
    },
    { type: 'tag.add', payload: { tag: 'Keepers' } },
    { type: 'reviewed.set', payload: { reviewed: true } },
    { type: 'title.set', payload: { title: 'Harbour', titleSource: 'user' } },
    { type: 'state.set', payload: { state: 'trashed' } },
  ])
  expect(announce(takes)).toBeNull()
  expect(listOutboxOps(index)).toHaveLength(6)
})

test('each thing is told as of its last edit, however much later a machine worked on the recording', () => {
  // Each time marks one source: `typed` the ops still in the queue, `told` what the devices agree
  // on, `heard` the rows of the index. A recording must get the time of the edit, not the later
  // one at which a machine touched its rows.
  const [typed, told, heard] = ['2026-02-01', '2026-02-02', '2026-02-03'].map(
    (day) => `${day}T10:00:00.000Z`,
  ) as [string, string, string]
  // Makes four things to tell: a tag, a note, the words and a title.
  const edit = (sourceId: string) => {
    setRecordingLabels(index, [{ sourceId, tags: ['Keepers'], note: 'Chorus' }])
    transcribe(sourceId, 'We sail')
    updateUserTitle(index, sourceId, 'Harbour')
  }
  edit('take:told')
  edit('take:stored')
  forgetQueue()
  // Edited after the queue was emptied, so this is the one recording whose own ops still wait.
  edit('take:waiting')
  index.prepare('UPDATE sync_outbox SET created_at = ?').run(typed)
  for (const [table, column] of [
    ['recording_labels', 'updated_at'],
    ['transcripts', 'transcribed_at'],
    ['title_suggestions', 'suggested_at'],
  ]) {
    // Gives the rows of all three recordings the latest time. It may show only for `take:stored`,
    // which has no other source.
    index.prepare(`UPDATE ${table} SET ${column} = ?`).run(heard)
  }
  // The tag is in small letters and the words have no segments, unlike in the index. They still
  // have to be known as the same news.
  const ops = opsOf([
    ['10:00', 'tag.add', { tag: 'keepers' }],
    ['10:00', 'note.set', { note: 'Chorus' }],
    ['10:00', 'title.set', { title: 'Harbour', titleSource: 'user' }],
    ['10:00', 'transcript.set', { text: 'We sail', segments: [] }],
  ]).map((op) => ({ ...op, sourceId: 'take:told', timestamp: told }))
  const summary = { protocolVersion: 1, devices: [], opsTotal: 0, gaps: [], malformed: [] }
  writeLibrarySnapshot(
    CONTAINER_LIBRARY_SNAPSHOT_PATH,
    buildLibrarySnapshot({ root: '/shared', syncDeviceId: DEVICE, summary, merged: merge(ops).values() }),
  )
  // The snapshot lies outside the test's index, so it would stay and lend its times to later
  // tests.
  onTestFinished(() => rmSync(CONTAINER_LIBRARY_SNAPSHOT_PATH))

  // `take:waiting` has ops in the queue already. Counting them first leaves just the announced
  // ones to compare.
  const before = listOutboxOps(index).length
  announce(['take:waiting', 'take:told', 'take:stored'].map((id) => take(id)))
  const times = listOutboxOps(index)
    .slice(before)
    .filter(({ type }) => type !== 'recording.created')
    .map(({ sourceId, publishedAt }) => [sourceId, publishedAt])
  const fourOf = (sourceId: string, time: string) => Array(4).fill([sourceId, time])
  expect(times).toEqual([
    ...fourOf('take:waiting', typed),
    ...fourOf('take:told', told),
    ...fourOf('take:stored', heard),
  ])
})

test('while a large library is read to be announced, the user can go on sorting, and that is told, too', () => {
  const user = openWorkbenchIndex(index.name)
  onTestFinished(() => void user.close())
  let isSorted = false
  const capture = new Map()
  // Announcing asks for the capture facts while it reads, so this is the moment at which a second
  // connection can write. The flag lets it write once; otherwise reading anew would meet a new
  // change each time.
  capture.get = () => {
    if (!isSorted) setRecordingLabels(user, [{ sourceId: 'take:1', tags: ['Keepers'] }])
    isSorted = true
  }
  announce([take('take:1')], { capture })
  // The first `tag.add` is the user's own op. The last belongs to the announcement, which
  // therefore knows of a tag that was set after its reading had begun.
  expect(queued()).toEqual(['take:1 tag.add', 'take:1 recording.created', 'take:1 tag.add'])
})

test('what other devices own is never announced, and what the settings hold back is once they let it pass', () => {
  const takes = [
    take('take:1'),
    take(MEMO, { deviceId: 'mac-synced-store' }),
    take('phone:1', { deviceId: 'container' }),
    take('rec:of-another-mac', { deviceId: 'container' }),
  ]
  const skipped = { skippedVoiceMemos: 0, skippedUnprocessed: 0 }
  // Nothing has been processed yet, so holding back unprocessed recordings leaves none to
  // announce.
  expect(announce(takes, { includeUnprocessed: false })).toBeNull()
  // The memo counts as skipped, but the two recordings from the container don't: they belong to
  // other devices and were never candidates.
  expect(announce(takes, { includeVoiceMemos: false })).toEqual({
    takes: 1,
    ops: 1,
    ...skipped,
    skippedVoiceMemos: 1,
  })
  // `take:1` has been told of, so one recording remains: the memo that was held back before.
  expect(announce(takes)).toEqual({ takes: 1, ops: 1, ...skipped })
  expect(queued()).toEqual(['take:1 recording.created', `${MEMO} recording.created`])
})

test('words that were left out of earlier announcements follow once', () => {
  for (const id of ['take:old', 'take:waiting', 'take:half', 'take:unheard'])
    transcribe(id, id, id === 'take:half')
  forgetQueue()
  // Marks both as announced without queueing anything, which is how an announcement without words
  // looks afterwards.
  markAnnounced(index, ['take:old', 'take:half'])
  // Announced with its words, which still wait in the queue and so mustn't be queued a second
  // time.
  announce([take('take:waiting')])
  // Only `take:old` qualifies: `take:half` has partial words, `take:waiting` has its op already
  // and `take:unheard` was never announced. The second call finds the work marked as done.
  expect(backfillTranscripts(index)).toBe(1)
  expect(backfillTranscripts(index)).toBe(0)
  expect(queued()).toEqual([
    'take:waiting recording.created',
    'take:waiting transcript.set',
    'take:old transcript.set',
  ])
})
