/*
 * Checks saved texts, effects and titles of tracks through requests to a test server. Each test
 * starts a library of its own and writes words or titles straight into the index where it needs
 * them beforehand. The steps within a test build on one another: saved texts are numbered in the
 * order they were kept, and effects posted earlier are still there for later calls.
 */
import { expect, test } from 'vitest'
import { openServerIndex, recordingOf, startTestServer } from '../../../test/apiServer.ts'
import { upsertTranscript } from '../../database/machineTranscripts.ts'
import { listSavedTexts, saveText } from '../../database/savedTexts.ts'
import { updateUserTitle } from '../../database/titleSuggestions.ts'
import { getTranscript } from '../../database/transcripts.ts'
import { updateUserTranscript } from '../../database/userTranscripts.ts'
import { writeSettings } from '../../settings/settings.ts'
import type { VoiceMemoRecord } from '../../voice-memos/types.ts'

/**
 * Paths for get and post go without /api/, while send takes the whole path. What is written
 * through index shows up in the server's answers.
 */
async function startLibrary(recordings: VoiceMemoRecord[]) {
  const { send } = await startTestServer({ recordings })
  return {
    index: openServerIndex(),
    get: (path: string) => send('GET', `/api/${path}`),
    post: (path: string, body?: unknown) => send('POST', `/api/${path}`, body),
    send,
  }
}

/**
 * Without chords the key is left out altogether, rather than being there as undefined.
 */
const words = (text: string, chords?: string) => [{ t: 0, text, ...(chords && { chords }) }]

test('a saved text comes back, and the words it takes the place of become the next one', async () => {
  const { index, get, post } = await startLibrary([recordingOf('memo')])
  // Saved with no segments, so its lines have to be made from the text on restoring.
  saveText(index, 'memo', 'one\ntwo', [], '2026-05-01T10:00:00.000Z')
  const restore = (n: number) => post(`recordings/memo/saved-texts/${n}/restore`)
  const kept = () => listSavedTexts(index, 'memo').map(({ segments }) => segments)

  // What a machine heard can be had again.
  upsertTranscript(index, {
    sourceId: 'memo',
    text: 'heard',
    segments: words('heard'),
    sampleStartSeconds: 0,
    sampleSeconds: 30,
    isPartial: false,
    transcribeBackend: 'whisper',
    transcribeModel: 'small',
    status: 'ready',
    error: null,
  })
  // The text is split at its line break, and both lines start at 0 as no times were saved.
  const lines = [
    { t: 0, text: 'one' },
    { t: 0, text: 'two' },
  ]
  expect(await restore(1)).toMatchObject({
    status: 200,
    body: { id: 'memo', transcript: { segments: lines, userEdited: true, originalSegments: words('heard') } },
  })
  // Neither restore adds an entry: the first replaced machine words, the second the very text that
  // had just been restored.
  await restore(1)
  expect(kept()).toEqual([[]])

  updateUserTranscript(index, 'memo', words('mine', 'Am'))
  await restore(1)
  expect(kept()).toEqual([[], words('mine', 'Am')])
  // Only the chords differ, which nobody could bring back either.
  updateUserTranscript(index, 'memo', words('mine', 'Em'))
  // Am comes back from number 2, while Em, which it replaces, becomes number 3.
  await restore(2)
  expect(kept()).toEqual([[], words('mine', 'Am'), words('mine', 'Em')])
  expect(getTranscript(index, 'memo')?.segments).toEqual(words('mine', 'Am'))

  // Numbers 2 and 3 read the same here, because the chords that set them apart are not in the
  // text.
  expect(await get('recordings/memo/saved-texts')).toMatchObject({
    body: {
      texts: [
        { n: 1, text: 'one\ntwo', savedAt: '2026-05-01T10:00:00.000Z' },
        { n: 2, text: 'mine', savedAt: expect.any(String) },
        { n: 3, text: 'mine' },
      ],
    },
  })
  expect(await restore(99)).toEqual({ status: 404, body: { error: 'That text is not here' } })
})

test('effects come back as they were sent, for whatever is called a recording', async () => {
  const { get, send, post } = await startLibrary([])
  const a = { gains: [1, 2] }
  // JSON.parse makes __proto__ a key of its own, where an object literal would set the prototype.
  // Spreading the result keeps it a key.
  const set = JSON.parse('{ "__proto__": { "masterDb": 3 }, "b": 5, "c": [], "": {} }')
  expect(await post('recording-effects', { set: { ...set, a } })).toMatchObject({ status: 200 })
  const { body } = await post('recording-effects', { set, onlyMissing: true })
  // 5 and [] are not objects of effects and don't come back, while a is still there from the first
  // call. Sorting puts the underscore before a.
  expect(Object.entries((body as { effects: object }).effects).sort()).toEqual([
    ['__proto__', { masterDb: 3 }],
    ['a', a],
  ])
  // With onlyMissing, the null for a doesn't remove it, and d is added because it wasn't there.
  // The brackets are needed to make __proto__ a key.
  const missing = { set: { a: null, ['__proto__']: null, d: {} }, onlyMissing: true }
  expect(await post('recording-effects', missing)).toMatchObject({ body: { effects: { a, d: {} } } })
  // Without onlyMissing the same null does remove a.
  await post('recording-effects', { set: { a: null } })
  expect(Object.keys(((await get('recording-effects')).body as { effects: object }).effects)).not.toContain(
    'a',
  )
  const refused = { status: 400, body: { error: 'set must be an object of recording ids' } }
  expect(await post('recording-effects', { set: [] })).toEqual(refused)
  expect(await send('POST', '/api/recording-effects')).toEqual(refused)
})

test('titles stay out of Voice Memos, and it is told which ones would go there', async () => {
  const memo = (id: string, ZCUSTOMLABEL: string | null) =>
    recordingOf(id, { title: ZCUSTOMLABEL, rawMetadata: { ZCUSTOMLABEL } })
  const { index, get, post } = await startLibrary([
    memo('memo', 'New Recording 2'),
    memo('there already', 'Quay'),
    memo('untitled', 'New Recording 3'),
    memo('nameless', null),
    recordingOf('import', { deviceId: 'import-folder', title: 'Old' }),
  ])
  // untitled gets no user title, so the push below answers with its own.
  for (const id of ['memo', 'there already', 'nameless', 'import']) updateUserTitle(index, id, 'Quay')
  const phoneSync = { result: 'skipped_disabled' }
  expect(await post('recordings/untitled/sync-title')).toEqual({
    status: 200,
    body: { id: 'untitled', title: 'New Recording 3', phoneSync },
  })

  const nothing = { candidates: 0, attempted: 0, synced: 0, queued: 0, failed: 0, stoppedForAuth: false }
  expect((await post('titles/resync')).body).toEqual({ disabled: true, ...nothing, items: [] })
  writeSettings({ syncTitlesToPhone: true })
  // memo is the one whose label differs from its user title: there already has Quay, and nameless
  // has no label to rename. It counts as attempted although its result is a skip.
  expect((await post('titles/resync')).body).toEqual({
    disabled: false,
    ...nothing,
    candidates: 1,
    attempted: 1,
    items: [{ sourceId: 'memo', title: 'Quay', ...phoneSync }],
  })
  expect((await get('titles/sync-status')).body).toEqual({ jobs: {} })
})
