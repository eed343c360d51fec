/*
 * Exercises the routes for the list, one recording, its audio and its waveform over HTTP, against
 * a server that is given made-up recordings. startLibrary returns helpers that ask the server,
 * together with an open handle on the same index database, so that a test can change a state,
 * label or title behind the server's back and see what the next answer makes of it. Two tests
 * start the server without it: one for a recording that is still being encoded, one for a machine
 * without any source.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { recordingOf, startTestServer } from '../../../test/apiServer.ts'
import { runFfmpeg } from '../../audio/runFfmpeg.ts'
import { upsertDeletedNames } from '../../database/deletedNames.ts'
import { setRecordingLabels } from '../../database/labels.ts'
import { openWorkbenchIndex } from '../../database/open.ts'
import { getRecordingState, setRecordingState } from '../../database/recordingState.ts'
import { insertSnippet } from '../../database/snippets.ts'
import { registerTake } from '../../database/takes.ts'
import { updateUserTitle } from '../../database/titleSuggestions.ts'
import { WORKBENCH_HOME, WORKBENCH_INDEX_DB_PATH, WORKBENCH_TAKES_DIR } from '../../filesystem/paths.ts'
import { LIBRARY_LIMIT } from '../../library/library.ts'
import { ffmpegBin } from '../../runtime/binaries.ts'
import type { ApiRecording, PeaksResponse, RecordingListResponse } from '../../shared/apiRecording.ts'
import { SYNCED_STORE_RECORDINGS_DIR, syncedStoreDbPath } from '../../voice-memos/syncedStore.ts'
import type { VoiceMemoRecord } from '../../voice-memos/types.ts'

const AT = '2026-03-01T20:00:00.000Z'

/** The server for these recordings on a Mac that has Voice Memos, with its index open. */
async function startLibrary(recordings: VoiceMemoRecord[]) {
  const { ask } = await startTestServer({ recordings })
  mkdirSync(SYNCED_STORE_RECORDINGS_DIR, { recursive: true })
  // The file only has to exist: it is empty, and the recordings come from the array passed to the
  // test server. The first test expects 'synced-store' as the source because of it.
  writeFileSync(syncedStoreDbPath(SYNCED_STORE_RECORDINGS_DIR), '')
  const index = openWorkbenchIndex(WORKBENCH_INDEX_DB_PATH)
  onTestFinished(() => void index.close())
  return {
    ask,
    index,
    list: async (query = '') =>
      (await (await ask(`/api/recordings${query}`)).json()) as RecordingListResponse,
    one: async (id: string) => (await (await ask(`/api/recordings/${id}`)).json()) as ApiRecording,
  }
}

const byId = ({ recordings }: RecordingListResponse) =>
  new Map(recordings.map((recording) => [recording.id, recording]))

test('a page is cut from the whole library, whose totals it tells', async () => {
  const audio = { resolvedBackupPath: '/nowhere/a.m4a', fileSizeBytes: 700_000 }
  const { list } = await startLibrary([
    recordingOf('a', audio),
    recordingOf('b', { fileSizeBytes: 5 }),
    recordingOf('c', audio),
  ])
  // 2.9 is cut to 2, so the page holds a and b while the totals cover all three. Only a and c are
  // given a path, so b's 5 bytes aren't counted: 2 × 700,000 = 1,400,000 bytes, which divided by
  // 1,048,576 is about 1.34 and is shown as 1.3 MB.
  const page = await list('?limit=2.9')
  expect(page).toMatchObject({
    source: 'synced-store',
    total: 3,
    withAudio: 2,
    totalAudioBytes: 1_400_000,
    totalAudioBytesLabel: '1.3 MB',
  })
  expect(page.recordings.map(({ id }) => id)).toEqual(['a', 'b'])
  // A missing or empty limit becomes 0 and 'many' becomes NaN. Neither these nor -1 are above 0,
  // so the default limit applies and all three come back. The query is passed to expect so that a
  // failure names it.
  for (const query of ['', '?limit=', '?limit=0', '?limit=many', '?limit=-1']) {
    expect((await list(query)).recordings, query).toHaveLength(3)
  }
})

test('what does not fit is the oldest memo, never what was made here', async () => {
  const recordings = [3, 1, 2].map((day) => recordingOf(`memo-${day}`, { recordedAt: `2026-03-0${day}` }))
  const { list } = await startLibrary([
    ...recordings,
    recordingOf('take:1', { recordedAt: '2020-01-01' }),
    recordingOf('note:1'),
  ])
  // Five recordings compete for four places. take:1 is older than every memo and still keeps its
  // place, while memo-1, the oldest memo, drops out. The memos that remain come newest first,
  // whatever order the source gave them in.
  const { recordings: page } = await list('?limit=4')
  expect(page.map(({ id }) => id)).toEqual(['memo-3', 'memo-2', 'take:1', 'note:1'])
})

test('of a library without end the oldest are only counted, and still found by their ids', async () => {
  // Each memo is an hour older than the one before it, so memo-0 is the newest and the last three
  // are beyond the limit.
  const recordings = Array.from({ length: LIBRARY_LIMIT + 3 }, (_, at) =>
    recordingOf(`memo-${at}`, { recordedAt: new Date(Date.UTC(2026, 0, 1) - at * 3_600_000).toISOString() }),
  )
  const { index, list, one } = await startLibrary(recordings)
  // The second oldest memo gets the label and the very oldest stays without one. The empty
  // defaults only satisfy the type, as slice(-2) has two entries here.
  const [kept = '', oldest = ''] = recordings.slice(-2).map(({ sourceId }) => sourceId)
  // Once that is taken back it's still listed: its track may be open.
  for (const tags of [['Keepers'], []]) {
    setRecordingLabels(index, [{ sourceId: kept, tags }])
    const answer = await list(`?limit=${LIBRARY_LIMIT}`)
    // The labelled memo is listed on top of the limit: of LIBRARY_LIMIT + 3 memos, two are left
    // out instead of three. The second round, with no tags, expects the same count.
    expect(answer.total - answer.recordings.length).toBe(2)
    expect(byId(answer).get(kept)?.tags).toEqual(tags)
  }
  expect(await one(oldest)).toMatchObject({ id: oldest })
})

test('a list that is still the same is not sent again', async () => {
  const recordings = [recordingOf('memo-1', { title: 'Quay' })]
  const { ask, index, list } = await startLibrary(recordings)
  const listWith = (tag: string) => ask('/api/recordings', { headers: { 'If-None-Match': tag } })
  /** There is none for a moment after a change. */
  const settledTag = async () => {
    // Asks again until an answer carries an ETag, which sendLibrary leaves out while tagOf gives
    // null. The loop has no limit of its own, so only the test's timeout ends a wait that never
    // settles.
    for (;;) {
      const tag = (await ask('/api/recordings')).headers.get('etag')
      if (tag !== null) return tag
    }
  }

  // Three ways in which a list can change: a title in the index, a recording added, and a
  // recording replaced under the same id. The last leaves the number of recordings at two, so a
  // tag built on the count alone would miss it. The array is edited in place because the server
  // was given this very array.
  const changes: (() => void)[] = [
    () => void updateUserTitle(index, 'memo-1', 'Harbour', 'Quay'),
    () => void recordings.push(recordingOf('memo-2')),
    () => void recordings.splice(0, 1, recordingOf('memo-1', { title: 'Pier' })),
  ]
  for (const change of changes) {
    // The tag and the list are taken anew before each change. The same tag must then give 304
    // before the change and 200 after it, so that the change alone accounts for the difference.
    const tag = await settledTag()
    const known = await list()
    expect((await listWith(tag)).status).toBe(304)
    change()
    expect((await listWith(tag)).status).toBe(200)
    expect(await list()).not.toEqual(known)
  }
})

test('a deleted memo comes back for good once Voice Memos gives it another name; a deleted take never does', async () => {
  const ids = ['renamed', 'same', 'take:1']
  const { index, list } = await startLibrary([
    recordingOf('renamed', { title: 'Quay' }),
    recordingOf('same', { title: 'Harbour' }),
    recordingOf('take:1', { title: 'Quay' }),
  ])
  for (const id of ids) setRecordingState(index, id, 'deleted')
  // All three are remembered as 'harbour'. The memo 'renamed' is now called Quay and so no longer
  // matches, while 'same' still does. take:1 is called Quay as well, yet must stay deleted because
  // it is a take.
  upsertDeletedNames(
    index,
    ids.map((sourceId) => ({ sourceId, nameKey: 'harbour', rawNameKey: 'harbour' })),
  )
  // Listing is what brings the memo back: it sets the state to active and drops the remembered
  // name. The index is therefore read only after this call.
  const listed = await list()
  expect(listed.recordings.map(({ id, deleted }) => [id, deleted])).toEqual([['renamed', false]])
  expect(ids.map((id) => getRecordingState(index, id))).toEqual(['active', 'deleted', 'deleted'])
  expect(index.prepare('SELECT source_id FROM deleted_names ORDER BY 1').pluck().all()).toEqual([
    'same',
    'take:1',
  ])
})

test('what is archived is listed and plays; what is deleted is gone', async () => {
  const path = join(WORKBENCH_HOME, 'memo.wav')
  const audio = { resolvedBackupPath: path, fileSizeBytes: 4 }
  const { ask, index, list, one } = await startLibrary([
    recordingOf('archived', audio),
    recordingOf('deleted', audio),
    recordingOf('cloud'),
  ])
  writeFileSync(path, 'RIFF')
  setRecordingState(index, 'archived', 'trashed')
  setRecordingState(index, 'deleted', 'deleted')

  expect((await list()).recordings.map(({ id, deleted }) => [id, deleted])).toEqual([
    ['archived', true],
    ['cloud', false],
  ])
  // The beginning of an id is enough to find a recording when it is only read; the routes that
  // change a recording's state want the whole id.
  expect(await one('archi')).toMatchObject({ id: 'archived', deleted: true })
  expect(await one('deleted')).toEqual({ error: 'Recording not found' })

  const played = await ask('/api/recordings/archived/audio')
  expect([played.headers.get('content-type'), await played.text()]).toEqual(['audio/wav', 'RIFF'])
  // A deleted recording gets the same answer as one that never existed. 'cloud' is known but has
  // no file, so it gets another message with the same status.
  for (const [id, error] of [
    ['deleted', 'Recording not found'],
    ['unknown', 'Recording not found'],
    ['cloud', 'Audio file missing'],
  ]) {
    const refused = await ask(`/api/recordings/${id}/audio`)
    expect([refused.status, await refused.text()]).toEqual([404, error])
  }
})

test("audio that can't be converted is sent as it is", async () => {
  const path = join(WORKBENCH_HOME, 'memo.aiff')
  const { ask } = await startLibrary([recordingOf('a', { resolvedBackupPath: path })])
  // These bytes can't be decoded as audio, so the conversion fails and sendAudio falls back to the
  // original path. That fallback is labelled audio/mp4 whatever the file is, here an .aiff.
  writeFileSync(path, 'no sound')
  const sent = await ask('/api/recordings/a/audio')
  expect([sent.headers.get('content-type'), await sent.text()]).toEqual(['audio/mp4', 'no sound'])
})

test('a waveform is made when it is first asked for, also for what is deleted', async () => {
  const path = join(WORKBENCH_HOME, 'memo.wav')
  const { ask, index } = await startLibrary([
    recordingOf('memo-1', { resolvedBackupPath: path }),
    recordingOf('cloud'),
  ])
  const peaks = async (id: string) => {
    const reply = await ask(`/api/recordings/${id}/peaks`)
    return { status: reply.status, body: (await reply.json()) as PeaksResponse }
  }
  setRecordingState(index, 'memo-1', 'deleted')
  // The WAV hasn't been written yet, so making the waveform fails. The failure must not be kept:
  // once ffmpeg has written the tone, the same recording gets its peaks.
  expect(await peaks('memo-1')).toEqual({
    status: 500,
    body: { error: expect.stringContaining('memo.wav') },
  })

  await runFfmpeg(['-f', 'lavfi', '-i', 'sine=duration=0.2', path])
  const made = await peaks('memo')
  expect(made).toMatchObject({ status: 200, body: { id: 'memo-1', resolution: 512 } })
  // With the sound overwritten, a second decoding would fail. Equal peaks show that those from the
  // first request were kept.
  writeFileSync(path, 'no sound any more')
  expect((await peaks('memo-1')).body.peaks).toEqual(made.body.peaks)
  expect(await peaks('cloud')).toEqual({ status: 404, body: { error: 'Audio file missing' } })
  expect(await peaks('unknown')).toEqual({ status: 404, body: { error: 'Recording not found' } })
})

test('a waveform that was asked for while a new recording was being encoded is drawn all the same', async () => {
  mkdirSync(WORKBENCH_TAKES_DIR, { recursive: true })
  const [wav, encoded] = ['rec-1.wav', 'rec-1.m4a'].map((name) => join(WORKBENCH_TAKES_DIR, name))
  await runFfmpeg(['-f', 'lavfi', '-i', 'sine=d=1', '-ar', '48000', String(wav)])
  const decoder = join(WORKBENCH_HOME, 'ffmpeg')
  const encodeFirst = `[ -e '${wav}' ] && '${ffmpegBin()}' -v error -i '${wav}' '${encoded}' && rm '${wav}'`
  // This script takes the place of the decoder. On its first run it encodes the WAV to M4A and
  // removes the WAV, then hands its own arguments to the real ffmpeg. The input thus vanishes
  // after the server has chosen it and before it is read, and the waveform has to come from the
  // M4A instead.
  writeFileSync(decoder, `#!/bin/sh\n${encodeFirst}\nexec '${ffmpegBin()}' "$@"\n`, { mode: 0o755 })
  const { ask } = await startTestServer()
  // Set only after the script is written, because the paths inside it must lead to the real ffmpeg
  // and not back to the script.
  vi.stubEnv('FFMPEG_PATH', decoder)
  onTestFinished(() => void vi.unstubAllEnvs())
  const reply = await ask('/api/recordings/rec:1/peaks')
  expect(await reply.json()).toMatchObject({ id: 'rec:1', resolution: 512 })
})

test('clips and takes tell where they come from, and whether that is still there', async () => {
  const { index, list, one } = await startLibrary([
    recordingOf('song', { title: 'Harbour' }),
    recordingOf('gone', { recordedAt: '2025-01-01T00:00:00.000Z' }),
    recordingOf('snip:late'),
    recordingOf('snip:early'),
    recordingOf('snip:orphan'),
    recordingOf('take:2'),
  ])
  const cut = (sourceId: string, parentSourceId: string, startSeconds: number) =>
    insertSnippet(index, {
      sourceId,
      parentSourceId,
      parentTitle: 'Then',
      parentRecordedAt: AT,
      startSeconds,
      endSeconds: startSeconds + 1,
    })
  // The later clip is entered first, and also listed first by the source, so only sorting by start
  // (2 before 8 seconds) puts snip:early in front.
  cut('snip:late', 'song', 8)
  cut('snip:early', 'song', 2)
  cut('snip:orphan', 'gone', 0)
  registerTake(index, {
    sourceId: 'take:2',
    recordedFromSourceId: 'song',
    recordedAt: AT,
    familyTitle: 'Old',
  })
  updateUserTitle(index, 'song', 'Harbour Lights')
  setRecordingState(index, 'gone', 'deleted')

  const listed = byId(await list())
  const song = listed.get('song')
  expect(song?.snippets?.map(({ id }) => id)).toEqual(['snip:early', 'snip:late'])
  expect(song?.familyTakesUsed).toBe(2)
  // The take was registered with the family title 'Old'. The song is still listed, so its present
  // title is told instead.
  expect(listed.get('take:2')).toMatchObject({
    familyTakesUsed: 2,
    takeOf: { familyId: 'song', familyTitle: 'Harbour Lights', familyPresent: true },
  })
  // The list leaves out the deleted parent, so the clip falls back on the date stored when it was
  // cut, AT, and not on the parent's own date in 2025.
  expect(listed.get('snip:orphan')?.snippetOf).toMatchObject({ parentPresent: false, parentRecordedAt: AT })

  // The list and the single route gather the originals in different ways, and must still describe
  // a recording alike.
  for (const id of ['song', 'take:2', 'snip:early']) expect(await one(id), id).toEqual(listed.get(id))
  // Opened alone, a clip finds whatever its source still lists.
  expect((await one('snip:orphan')).snippetOf).toMatchObject({
    parentPresent: true,
    parentRecordedAt: '2025-01-01T00:00:00.000Z',
  })
})

test('without any source there is only the way to one, and what the phone sent or was made in the app', async () => {
  const recordings: ReturnType<typeof recordingOf>[] = []
  const { send } = await startTestServer({ recordings })
  expect(await send('GET', '/api/recordings')).toEqual({
    status: 503,
    body: {
      error: 'No ingest sources are configured. Add Voice Memos, an import folder, or Apple Notes.',
    },
  })
  // The array is filled while the server runs. entries() counts from 0, so the expected totals are
  // 1 and then 2, and the first of these recordings is already enough to end the 503.
  for (const [at, id] of ['phone:1', 'rec:1'].entries()) {
    recordings.push(recordingOf(id))
    expect(await send('GET', '/api/recordings')).toMatchObject({ status: 200, body: { total: at + 1 } })
  }
})
