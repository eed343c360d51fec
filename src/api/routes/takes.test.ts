/*
 * Records, ends and throws away takes through the API, and follows typed tracks until a recording
 * takes their place. startRecorder sets up a library with the single track "Quay" and returns
 * small helpers; sing sends silent audio in chunks at a given offset, as a window does while it
 * records. A take is begun by a post, fed with sing and closed by finish, cancel or the next take.
 * Held encoders, a locked database and faked failures open the moments in between.
 */
import { EventEmitter, once } from 'node:events'
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import Database from 'better-sqlite3'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openServerIndex, startTestServer, type TestServerOptions } from '../../../test/apiServer.ts'
import { makeHeldCommand } from '../../../test/standIns.ts'
import { runFfmpeg } from '../../audio/runFfmpeg.ts'
import { getProcessingRequest } from '../../database/processingRequests.ts'
import { listSavedTexts } from '../../database/savedTexts.ts'
import { registerTake } from '../../database/takes.ts'
import { updateUserTitle } from '../../database/titleSuggestions.ts'
import { WORKBENCH_HOME, WORKBENCH_TAKES_DIR } from '../../filesystem/paths.ts'
import { ffmpegBin } from '../../runtime/binaries.ts'
import type { ApiRecording, RecordingListResponse } from '../../shared/apiRecording.ts'
import { TAKE_CHUNK_MAX_BYTES } from '../../shared/takes.ts'
import { takeAudioFileName } from '../../takes/fileNames.ts'
import { TakeFullError } from '../../takes/growingWav.ts'
import { TakeRecorder } from '../../takes/recorder.ts'
import { writeTakeSidecar } from '../../takes/sidecar.ts'

const AT = '2026-03-01T20:00:00.000Z'
/**
 * The format that a window sends when a recording begins; the server takes no default for it.
 */
const MONO = { sampleRate: 48_000, channels: 1, inputName: 'Scarlett' }
/**
 * Counted in bytes: 24,000 mono frames of 4 bytes each at 48,000 frames a second.
 */
const HALF_SECOND = 96_000

/** A library of one track, recorded in the app. */
async function startRecorder(options?: TestServerOptions) {
  // The track and its sidecar have to lie there before the server starts, as they make up the
  // library it finds.
  mkdirSync(WORKBENCH_TAKES_DIR, { recursive: true })
  await runFfmpeg(['-f', 'lavfi', '-i', 'sine=d=1', join(WORKBENCH_TAKES_DIR, 'rec-1.m4a')])
  const facts = { parentSourceId: null, recordedAt: AT, inputName: null, durationSeconds: 1 }
  writeTakeSidecar(WORKBENCH_TAKES_DIR, 'rec:1', { ...facts, sampleRate: 48_000, channels: 1 })
  const { ask, send } = await startTestServer(options)
  const index = openServerIndex()
  // Takes of this track are named after it, which is why later titles read "Quay — Take 2".
  updateUserTitle(index, 'rec:1', 'Quay')
  return {
    index,
    send,
    list: async () => ((await send('GET', '/api/recordings')).body as RecordingListResponse).recordings,
    get: async (id: string) => (await send('GET', `/api/recordings/${id}`)).body,
    // Keeps the status beside the body, as many tests check both; get and put return the body
    // alone.
    post: async <Body = { id: string }>(path: string, body?: unknown) => {
      const reply = await send('POST', `/api/${path}`, body)
      return { ...reply, body: reply.body as Body }
    },
    put: async (path: string, body: unknown) => (await send('PUT', `/api/${path}`, body)).body,
    // The offset may be text, so that malformed ones can be sent as well.
    sing: async (id: string, offset: number | string, bytes = HALF_SECOND) => {
      const reply = await ask(`/api/takes/${id}/audio?offset=${offset}`, {
        method: 'POST',
        body: new Uint8Array(bytes),
      })
      return [reply.status, await reply.json()]
    },
  }
}

test('a take is recorded from wherever its sender stands, joins its family and is next in line for its words', async () => {
  const wakeWatcher = vi.fn()
  const { index, get, post, sing } = await startRecorder({ wakeWatcher })
  const { body: begun } = await post('recordings/rec:1/takes', MONO)
  // The track itself counts as the first take, so the first one recorded on it is number 2.
  expect(begun).toEqual({
    id: expect.stringMatching(/^take:/),
    recordedAt: expect.any(String),
    takeNumber: 2,
  })
  const { id } = begun
  // Empty, a fraction, a negative number, and 2 to the power of 53, the first whole number past
  // the safe range.
  for (const offset of ['', '1.5', '-4', '9007199254740992']) {
    expect(await sing(id, offset)).toEqual([400, { error: 'offset is required' }])
  }
  const half = { written: HALF_SECOND }
  expect(await sing(id, 0)).toEqual([200, half])
  // Its answer was lost.
  expect(await sing(id, 0)).toEqual([200, half])
  // 384,000 is past the 96,000 bytes written and would leave a gap. The refusal says how much
  // there is, so the sender knows where to go on.
  expect(await sing(id, 4 * HALF_SECOND)).toEqual([409, half])
  // A frame has 4 bytes here, and 6 is no multiple of that.
  expect(await sing(id, HALF_SECOND, 6)).toEqual([400, { error: 'chunk of 6 bytes is not whole frames' }])
  expect((await sing(id, HALF_SECOND, TAKE_CHUNK_MAX_BYTES + 1))[0]).toBe(413)
  // The next chunk fits on at 96,000, so neither the repeated chunk nor the refused ones added
  // anything.
  expect(await sing(id, HALF_SECOND)).toEqual([200, { written: 2 * HALF_SECOND }])

  const saved = { sourceId: id, parentSourceId: 'rec:1', durationSeconds: 1, encoded: true }
  const finish = () => post(`takes/${id}/finish`)
  expect((await finish()).body).toMatchObject({ saved, processing: true })
  // Ending a take twice is no error; the second answer just has nothing to report.
  expect((await finish()).body).toEqual({ saved: null, processing: false })
  expect(await sing(id, 0)).toEqual([404, { error: 'That take is not being recorded' }])
  expect(await get(id)).toMatchObject({ title: 'Quay — Take 2', takeOf: { familyId: 'rec:1' } })
  // Asked for, but not yet worked on: the watcher is a mock here.
  expect(getProcessingRequest(index, id)).toMatchObject({ requestedBy: 'record-a-take', honouredAt: null })
  // Woken once, although finish was called twice.
  expect(wakeWatcher.mock.calls).toEqual([['take_saved']])
})

test('a take that ends while another process writes to the library holds nothing up, and joins its family after that', async () => {
  const { index, get, post, sing } = await startRecorder()
  const { id } = (await post('recordings/rec:1/takes', MONO)).body
  await sing(id, 0)
  // Takes SQLite's write lock on the test's own connection, as another process would, until the
  // COMMIT.
  index.exec('BEGIN IMMEDIATE')
  // Not awaited, since the take can't be entered in the library while the lock is held.
  const finished = post(`takes/${id}/finish`)
  const next = (await post('new-recording', MONO)).body
  // Sound is still accepted under the lock, so a recording doesn't depend on the database being
  // free.
  expect(await sing(next.id, 0)).toEqual([200, { written: HALF_SECOND }])
  index.exec('COMMIT')
  expect((await finished).body).toMatchObject({ saved: { sourceId: id } })
  expect(await get(id)).toMatchObject({ title: 'Quay — Take 2' })
})

test('a take that is recorded while a Start over waits loses nothing, and can be ended', async () => {
  const watcher = new EventEmitter()
  const whenIdle = once(watcher, 'idle')
  const { post, sing } = await startRecorder({ pauseBackgroundWork: () => ({ whenIdle, resume() {} }) })
  const { body: take } = await post('new-recording', MONO)
  await sing(take.id, 0)
  const startedOver = post('profile/start-over')
  // The refused note shows that the Start over has begun to hold changes back; until then the poll
  // goes on.
  await expect.poll(() => post('new-note')).toMatchObject({ status: 409 })
  // Chunks and the end of a take are let through the hold, as the Start over is waiting and the
  // sound can't be sung again.
  expect(await sing(take.id, HALF_SECOND)).toEqual([200, { written: 2 * HALF_SECOND }])
  expect((await post(`takes/${take.id}/finish`)).body).toMatchObject({ saved: { durationSeconds: 1 } })
  watcher.emit('idle')
  expect((await startedOver).status).toBe(200)
})

test('a take whose window is gone is saved before the next one begins, one that is thrown away leaves nothing', async () => {
  const { get, post, sing } = await startRecorder()
  const { id } = (await post('recordings/rec:1/takes', MONO)).body
  await sing(id, 0)
  // Beginning this take ends the one before it, which was never finished by its own window.
  const { body: next } = await post('recordings/rec:1/takes', MONO)
  expect(next).toMatchObject({ takeNumber: 3 })
  expect(await get(id)).toMatchObject({ title: 'Quay — Take 2' })
  // Cuts off the five characters of "take:", because the file names hold the rest of the id.
  const files = () => readdirSync(WORKBENCH_TAKES_DIR).filter((name) => name.includes(next.id.slice(5)))
  // Makes sure that there are files to begin with; otherwise the empty list after the cancel would
  // prove nothing.
  expect(files()).not.toEqual([])
  expect((await post(`takes/${next.id}/cancel`)).body).toEqual({ cancelled: true })
  // A second cancel finds no take and says so without failing.
  expect((await post(`takes/${next.id}/cancel`)).body).toEqual({ cancelled: false })
  expect(files()).toEqual([])
})

test('nobody who has an idea waits until the take of another window is encoded', async () => {
  const { get, post, sing } = await startRecorder()
  const { id } = (await post('recordings/rec:1/takes', MONO)).body
  await sing(id, 0)
  // Keeps the first take from being encoded until release() is called.
  const ffmpeg = makeHeldCommand(WORKBENCH_HOME, 'ffmpeg', `exec '${ffmpegBin()}' "$@"`)
  vi.stubEnv('FFMPEG_PATH', ffmpeg.path)
  onTestFinished(() => void vi.unstubAllEnvs())
  // The answer comes while ffmpeg is still held, so the new take didn't wait for the old one.
  expect((await post('recordings/rec:1/takes', MONO)).body).toMatchObject({ takeNumber: 3 })
  // The old take is already in the library with its title, though its encoded file is missing.
  expect(await get(id)).toMatchObject({ title: 'Quay — Take 2' })
  ffmpeg.release()
  const encoded = takeAudioFileName(id)
  // Encoding goes on behind the answers, so the file is waited for instead of expected at once.
  await expect.poll(() => readdirSync(WORKBENCH_TAKES_DIR)).toContain(encoded)
})

test('a take has its place in its family before it is encoded, so that no window shows it elsewhere first', async () => {
  const { list, post, sing } = await startRecorder()
  const { id } = (await post('recordings/rec:1/takes', MONO)).body
  await sing(id, 0)
  const ffmpeg = makeHeldCommand(WORKBENCH_HOME, 'ffmpeg', `exec '${ffmpegBin()}' "$@"`)
  vi.stubEnv('FFMPEG_PATH', ffmpeg.path)
  onTestFinished(() => void vi.unstubAllEnvs())
  const finished = post(`takes/${id}/finish`)
  let shown: ApiRecording | undefined
  // Stops at the very first list that has the take. A poll for the right title would pass over a
  // moment in which it was shown wrongly.
  while (!shown) shown = (await list()).find((recording) => recording.id === id)
  expect(shown).toMatchObject({ title: 'Quay — Take 2', takeOf: { familyId: 'rec:1' } })
  ffmpeg.release()
  expect((await finished).body).toMatchObject({ saved: { encoded: true }, processing: true })
})

test('once a page is loaded, a take gets five seconds to show that its window is another one', async () => {
  const { get, post, send, sing } = await startRecorder()
  const { id } = (await post('recordings/rec:1/takes', MONO)).body
  await sing(id, 0)
  const load = () => send('GET', '/api/startup')
  // Starts the five seconds for a take that nobody seems to be recording any more.
  await load()
  await setTimeout(3000)
  // A chunk after 3 seconds shows that the window is alive and was not the one that got loaded.
  await sing(id, HALF_SECOND)
  // Another page load starts a new wait.
  await load()
  await setTimeout(2500)
  // 5.5 seconds after the first load but only 2.5 after the second, the take is still being
  // recorded and so isn't in the library.
  expect(await get(id)).toEqual({ error: 'Recording not found' })
  // No more chunks come, so the second wait runs out and the take is saved with both halves, 1
  // second in all.
  await expect
    .poll(() => get(id), { timeout: 5000 })
    .toMatchObject({ durationSeconds: 1, takeOf: { familyId: 'rec:1' } })
})

test('a recording that a Start over cut off is there without a restart', async () => {
  const { get, post, sing } = await startRecorder()
  const { id } = (await post('new-recording', MONO)).body
  await sing(id, 0)
  expect((await post('profile/start-over')).status).toBe(200)
  // The half second that was sent before the Start over is found by the same server.
  await expect.poll(() => get(id)).toMatchObject({ durationSeconds: 0.5 })
})

test('what cannot be recorded is refused, with what the window has to know', async () => {
  const { index, post, sing } = await startRecorder()
  const missing = { status: 404, body: { error: 'Recording not found' } }
  // Half an id would add the take to another song.
  expect(await post('recordings/rec/takes', MONO)).toEqual(missing)
  // Without a body there is no sample rate, which turns into NaN and is refused by the range
  // check.
  expect(await post('recordings/rec:1/takes')).toEqual({
    status: 400,
    body: { error: 'sample rate NaN is out of range' },
  })

  const { id } = (await post('recordings/rec:1/takes', MONO)).body
  // Set on the prototype, as the recorder itself is made inside the server. Each failure is used
  // for one call, after which the real method is back.
  const append = vi.spyOn(TakeRecorder.prototype, 'append')
  const diskFull = Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' })
  const failures = [
    [diskFull, 'The disk is full.', 'disk_full'],
    [new TakeFullError(), new TakeFullError().message, 'take_full'],
  ] as const
  // The code lets the window tell the two causes apart; the message is for the user.
  for (const [failure, error, code] of failures) {
    append.mockImplementationOnce(() => {
      throw failure
    })
    expect(await sing(id, 0)).toEqual([400, { error, code }])
  }

  // Six takes beside the track itself make seven, which is the limit.
  for (const take of ['2', '3', '4', '5', '6', '7']) {
    registerTake(index, { sourceId: `take:${take}`, recordedFromSourceId: 'rec:1', recordedAt: AT })
  }
  // This take is known to the index only, with no sound behind it, and is answered like an unknown
  // recording.
  expect(await post('recordings/take:5/takes', MONO)).toEqual(missing)
  expect(await post('recordings/rec:1/takes', MONO)).toEqual({
    status: 409,
    body: { error: 'This track has its 7 takes.', code: 'take_limit' },
  })
})

test('a library that a full disk keeps shut says so to whoever records or types', async () => {
  const { index, post } = await startRecorder()
  // The test's own connection is closed before the failure is put in place.
  index.close()
  const openingIndex = vi.spyOn(Database.prototype, 'pragma').mockImplementation(() => {
    throw new Database.SqliteError('database or disk is full', 'SQLITE_FULL')
  })
  onTestFinished(() => openingIndex.mockRestore())
  const body = { error: expect.stringMatching(/^The disk is full/) }
  // Recording and typing answer with different statuses, but with the same opening words.
  expect(await post('recordings/rec:1/takes', MONO)).toEqual({ status: 400, body })
  expect(await post('new-note', { segments: [{ t: 0, text: 'Low tide' }] })).toEqual({ status: 500, body })
})

test('typed words are a track, and belong to the recording that is made on it', async () => {
  const { get, post, put, sing } = await startRecorder()
  const blank = { status: 400, body: { error: 'Type some text first' } }
  // Text of blanks alone counts as none, just like a request without a body.
  expect(await post('new-note', { segments: [{ t: 0, text: ' ' }] })).toEqual(blank)
  expect(await post('new-note')).toEqual(blank)
  const words = [
    { t: 0, text: 'Low tide,' },
    { t: 0, text: 'high hopes' },
  ]
  const { id: note } = (await post('new-note', { segments: [{ t: 0, text: 'Ebb' }] })).body
  // Emptying the track first and then typing anew leaves "Ebb" behind as a saved text, which is
  // restored by its number below.
  await put(`recordings/${note}/transcript`, { segments: [] })
  await put(`recordings/${note}/transcript`, { segments: words })
  // No title was given, so the track goes by its first line, and follows it when the words change.
  expect(await get(note)).toMatchObject({ title: 'Low tide,', wordsOnly: true })
  await post(`recordings/${note}/saved-texts/1/restore`)
  expect(await get(note)).toMatchObject({ title: 'Ebb' })
  await put(`recordings/${note}/transcript`, { segments: words })

  const { body: begun } = await post('new-recording', { ...MONO, fromNote: note })
  // The recording has the note's title from the start, before any sound is in.
  expect(begun).toMatchObject({ id: expect.stringMatching(/^rec:/), title: 'Low tide,' })
  await sing(begun.id, 0)
  await post(`takes/${begun.id}/finish`)
  expect(await get(begun.id)).toMatchObject({
    title: 'Low tide,',
    madeOn: note,
    transcript: { segments: words },
  })
  // The recording has taken the note's place, so the note is no longer found under its own id.
  expect(await get(note)).toEqual({ error: 'Recording not found' })
  // Somebody was still typing on it.
  const longer = [...words, { t: 0, text: 'and a boat' }]
  // Sent to the note's id but saved with the recording, whose id comes back so that the window can
  // go on with it.
  const saved = await put(`recordings/${note}/transcript`, { segments: longer, knownSegments: words })
  expect(saved).toMatchObject({ id: begun.id, transcript: { segments: longer } })
  await put('recordings/labels', { items: [{ id: note, tags: ['summer'], knownTags: [] }] })
  expect(await get(begun.id)).toMatchObject({ tags: ['summer'] })
  // The note's saved texts have moved along and can still be asked for under the old id.
  expect(await post(`recordings/${note}/saved-texts/1/restore`)).toMatchObject({ status: 200 })
  expect(await get(begun.id)).toMatchObject({ transcript: { text: 'Ebb' } })
  // An id that isn't a note's is passed over, and the recording gets the usual title for a new
  // one.
  expect((await post('new-recording', { ...MONO, fromNote: 'take:1' })).body).toMatchObject({
    title: expect.stringMatching(/^New Recording, /),
  })
})

test('a window that comes back late with its typed words loses nobody the newer ones', async () => {
  const { index, get, post, put } = await startRecorder()
  const typed = (...lines: string[]) => lines.map((text) => ({ t: 0, text }))
  const { id } = (await post('new-note', { segments: typed('Low tide') })).body
  // The same id again means the same track. The new words go on from the old ones, so no copy of
  // them is kept.
  await post('new-note', { id, segments: typed('Low tide', 'high hopes') })
  const copies = () => listSavedTexts(index, id).map(({ text }) => text)
  expect(copies()).toEqual([])
  await put(`recordings/${id}/transcript`, { segments: typed('From the phone') })
  // The words from the phone aren't part of what this window knows, so they are set aside as a
  // saved text before they are replaced.
  await post('new-note', { id, segments: typed('Low tide', 'high hopes') })
  expect(copies()).toEqual(['From the phone'])

  await post('recordings/state', { ids: [id], state: 'deleted' })
  // Words that arrive for a deleted track bring it back, as somebody is evidently still typing on
  // it.
  await post('new-note', { id, segments: typed('Low tide', 'high hopes', 'and a boat') })
  expect(await get(id)).toMatchObject({
    deleted: false,
    transcript: { text: 'Low tide\nhigh hopes\nand a boat' },
  })
})

test('a window that comes back once a recording has the track’s place doesn’t make that track anew', async () => {
  const { get, post, sing } = await startRecorder()
  const typed = (...lines: string[]) => lines.map((text) => ({ t: 0, text }))
  const { id } = (await post('new-note', { segments: typed('Low tide') })).body
  const { body: begun } = await post('new-recording', { ...MONO, fromNote: id })
  await sing(begun.id, 0)
  await post(`takes/${begun.id}/finish`)
  // The recording already has exactly these words, so there is nothing to save and nothing to
  // refuse.
  expect(await post('new-note', { id, segments: typed('Low tide') })).toMatchObject({ status: 200 })
  // Different words would be lost or make a second track; the refusal carries the words that stand
  // now.
  expect(await post('new-note', { id, segments: typed('Low tide', 'and a boat') })).toMatchObject({
    status: 409,
    body: { transcript: { text: 'Low tide' } },
  })
  expect(await get(id)).toEqual({ error: 'Recording not found' })
})

test('two recordings made on one typed track both have its words, and each edits its own', async () => {
  const { get, post, put, sing } = await startRecorder()
  const typed = (text: string) => [{ t: 0, text }]
  const { id: note } = (await post('new-note', { segments: typed('Low tide') })).body
  // Leaves the recording open on purpose, so that the next one has to end it.
  const record = async () => {
    const { id } = (await post('new-recording', { ...MONO, fromNote: note })).body
    await sing(id, 0)
    return id
  }
  // The window is loaded anew, and its recording ended by the next.
  const [first, second] = [await record(), await record()]
  await post(`takes/${second}/finish`)
  const shown = async (id: string) => {
    const { madeOn, transcript } = (await get(id)) as Pick<ApiRecording, 'madeOn' | 'transcript'>
    return [madeOn, transcript?.text]
  }
  // Only the later recording stays tied to the note, but the first one keeps its copy of the
  // words.
  expect([await shown(first), await shown(second)]).toEqual([
    [undefined, 'Low tide'],
    [note, 'Low tide'],
  ])
  // An edit under the note's id reaches the recording that is tied to it, and leaves the other as
  // it was.
  await put(`recordings/${note}/transcript`, { segments: typed('High tide') })
  expect([await shown(first), await shown(second)]).toEqual([
    [undefined, 'Low tide'],
    [note, 'High tide'],
  ])
  // From a window that doesn't know of them yet.
  const third = await record()
  await post(`takes/${third}/finish`)
  // Gets the note's own words, not the "High tide" that was typed into the second recording since,
  // and the tie to the note with them.
  expect(await shown(third)).toEqual([note, 'Low tide'])
})

test('a recording is made on no file outside the takes', async () => {
  const { post } = await startRecorder()
  // A readable sidecar outside the takes folder, so that a path that got out would find something
  // and succeed.
  writeFileSync(join(WORKBENCH_HOME, 'x.meta.json'), JSON.stringify({ recordedAt: AT, title: 'Secret' }))
  // Two ids climb out of the folder by a different number of steps, and the last has nothing after
  // its prefix.
  for (const fromNote of ['note:/../../x', 'note:/../x', 'note:']) {
    expect(await post('new-recording', { ...MONO, fromNote })).toEqual({
      status: 404,
      body: { error: 'Recording not found' },
    })
  }
})
