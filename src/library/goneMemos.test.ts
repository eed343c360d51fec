/*
 * Checks what becomes of the user's words when their memo disappears from Voice Memos. Each test
 * makes a memo store, starts a server on it, and then removes or puts back rows in the store's
 * database as Voice Memos would, while words go in through the API or straight into the index.
 * Listings are steps as well as checks: they also bring up to date what is kept of each memo, so
 * their place between typing, renaming and deleting matters.
 */
import { mkdirSync, renameSync, rmdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openServerIndex, startTestServer } from '../../test/apiServer.ts'
import { makeMemoStore, storePath } from '../../test/memoStore.ts'
import { useNotes } from '../../test/notesApp.ts'
import { storeSungTake } from '../../test/sungTake.ts'
import { getModifiedAt } from '../database/progress.ts'
import { listSavedTexts } from '../database/savedTexts.ts'
import { updateUserTranscript } from '../database/userTranscripts.ts'
import { withIndex, withIndexAt } from '../database/withIndex.ts'
import { DEFAULT_SNAPSHOTS_DIR } from '../profile/snapshots.ts'
import type { RecordingListResponse } from '../shared/apiRecording.ts'
import type { SnapshotSummary } from '../shared/snapshots.ts'
import { SYNCED_STORE_RECORDINGS_DIR } from '../voice-memos/syncedStore.ts'

/**
 * Every line starts at 0, as only the texts matter here. They come back joined by line breaks.
 */
const linesOf = (...lines: string[]) => lines.map((text) => ({ t: 0, text }))

/** The real server on a Mac whose Voice Memos has a memo for each title: `memo-0` and on. */
async function startWithMemos(...titles: string[]) {
  await makeMemoStore(titles)
  const server = await startTestServer()
  const { send } = server
  const list = async () => ((await send('GET', '/api/recordings')).body as RecordingListResponse).recordings
  return {
    ...server,
    list,
    titles: async () => (await list()).map(({ title }) => title),
    // The edit always has the same name, so a later reset can name it to take these words back.
    type: (id: string, ...lines: string[]) =>
      send('PUT', `/api/recordings/${id}/transcript`, { segments: linesOf(...lines), edit: 'edit' }),
    setState: (id: string, state: string) => send('POST', '/api/recordings/state', { ids: [id], state }),
  }
}

/** The user deletes a memo in Voice Memos, for good. Answers how it comes back, be it under another name. */
function deleteMemo(id: string) {
  // This connection stays open until the test ends, because the returned function may insert the
  // row much later.
  const store = new Database(storePath)
  onTestFinished(() => void store.close())
  const row = store.prepare('SELECT * FROM ZCLOUDRECORDING WHERE ZUNIQUEID = ?').get(id) as object
  store.prepare('DELETE FROM ZCLOUDRECORDING WHERE ZUNIQUEID = ?').run(id)
  // Without changes the same row returns. Changes replace columns by name, while the memo's id
  // stays, so a renamed memo is still the same one.
  return (changes = {}) => {
    const back = { ...row, ...changes }
    const columns = Object.keys(back)
    const values = columns.map((column) => `@${column}`)
    store.prepare(`INSERT INTO ZCLOUDRECORDING (${columns}) VALUES (${values})`).run(back)
  }
}

test('words outlive their memo: listed, exported, archived, brought back by a snapshot, and under it once it returns', async () => {
  useNotes([{ name: 'iCloud', folders: [] }])
  const { send, list, titles, type, setState } = await startWithMemos('Quay', 'Pier', 'Mole')
  // The sound stays on disk throughout, so what changes below is only the memo's row in the store.
  writeFileSync(join(SYNCED_STORE_RECORDINGS_DIR, '0.m4a'), 'sound')
  await type('memo-0', 'Low tide')
  // This memo gets only the machine's words and the next one only a title. Neither is the user's
  // writing, so neither may outlive its memo.
  withIndex((index) => storeSungTake(index, 'memo-1', ['Heard by the machine']))
  await send('PUT', '/api/recordings/memo-2/title', { title: 'A name alone' })
  const [before] = await list()
  const putBack = deleteMemo('memo-0')
  deleteMemo('memo-1')
  deleteMemo('memo-2')

  const gone = { audioAvailable: false, sourceDeviceId: 'gone-memos', transcript: { text: 'Low tide' } }
  const { id, title, recordedAt, durationSeconds } = before ?? {}
  // An array must match in length too, which also proves that the other two memos are no longer
  // listed.
  expect(await list()).toMatchObject([{ id, title, recordedAt, durationSeconds, ...gone }])
  expect(await type('memo-0', 'Low tide', 'and home')).toMatchObject({ status: 200 })
  const noSound = { body: { error: 'Audio file missing' } }
  expect(await send('POST', '/api/recordings/memo-0/process')).toMatchObject(noSound)

  await send('POST', '/api/notes/export-lyrics')
  // The request only starts the export, so its state is asked for until it is done. One note is
  // made, for the one memo left.
  await vi.waitFor(
    async () =>
      expect(await send('GET', '/api/notes/export-lyrics')).toMatchObject({
        body: { state: 'done', created: 1 },
      }),
    { timeout: 60_000 },
  )

  await setState('memo-0', 'trashed')
  expect(await list()).toMatchObject([{ id, deleted: true }])
  await setState('memo-0', 'active')

  // Taken while the memo is active, so the restore must undo the deletion that follows and bring
  // back both lines.
  const { body } = await send('POST', '/api/snapshots')
  await setState('memo-0', 'deleted')
  expect(await titles()).toEqual([])
  await send('POST', `/api/snapshots/${(body as { snapshot: SnapshotSummary }).snapshot.id}/restore`)
  const transcript = { text: 'Low tide\nand home' }
  expect(await list()).toMatchObject([{ id, deleted: false, transcript }])

  // The row returns under its old id, so the listing shows the memo from its first source again,
  // with the words typed while it was gone.
  putBack()
  const { audioAvailable, sourceDeviceId } = before ?? {}
  expect(await list()).toMatchObject([{ id, title, audioAvailable, sourceDeviceId, transcript }])
})

test('the first words under a memo bring it back, when it left Voice Memos while they were typed', async () => {
  const { titles, type } = await startWithMemos('Quay', 'Pier')
  expect(await titles()).toEqual(['Quay', 'Pier'])
  deleteMemo('memo-0')
  // Nobody wrote anything under it yet, so it simply drops out of the list. The typing below
  // reaches an id that is no longer listed.
  expect(await titles()).toEqual(['Pier'])
  expect(await type('memo-0', 'Low tide')).toMatchObject({ status: 200 })
  expect(await titles()).toEqual(['Pier', 'Quay'])
})

test('whoever types under a memo that is gone goes on after a restore took its words away', async () => {
  const { send, type } = await startWithMemos('Quay')
  // The snapshot is older than the words, so restoring it takes them away.
  const { body } = await send('POST', '/api/snapshots')
  await type('memo-0', 'Low tide')
  deleteMemo('memo-0')
  // One that was started since has never seen it in Voice Memos.
  const later = await startTestServer()
  const list = async () =>
    ((await later.send('GET', '/api/recordings')).body as RecordingListResponse).recordings
  expect(await list()).toMatchObject([{ title: 'Quay' }])
  await later.send('POST', `/api/snapshots/${(body as { snapshot: SnapshotSummary }).snapshot.id}/restore`)
  // With no words left there is nothing to list the memo for, yet the typing below must still be
  // accepted and bring back its title.
  expect(await list()).toEqual([])
  const segments = linesOf('Low tide', 'and home')
  expect(await later.send('PUT', '/api/recordings/memo-0/transcript', { segments })).toMatchObject({
    status: 200,
  })
  expect(await list()).toMatchObject([{ title: 'Quay', transcript: { text: 'Low tide\nand home' } }])
})

const RESET = 'transcript/reset'

// Each row is a way to lose the typed words: its name, what the machine heard, then the request.
// The last one has heard words to fall back on and names no edit.
test.each([
  ['undone', null, 'POST', RESET, { edit: 'edit' }],
  ['cleared', null, 'PUT', 'transcript', { segments: [] }],
  ['replaced by what was heard', ['Low died'], 'POST', RESET, undefined],
])(
  'words that are %s under a memo that is gone stay in reach, and it can be typed on',
  async (_, heard, method, path, body) => {
    const { send, titles, type } = await startWithMemos('Quay')
    if (heard) withIndex((index) => storeSungTake(index, 'memo-0', heard))
    await type('memo-0', 'Low tide')
    deleteMemo('memo-0')
    expect(await titles()).toEqual(['Quay'])
    expect(await send(method, `/api/recordings/memo-0/${path}`, body)).toMatchObject({ status: 200 })
    expect(await titles()).toEqual(['Quay'])
    // The memo stays listed though its words were taken away, and they are found among the saved
    // texts.
    expect(withIndex((index) => listSavedTexts(index, 'memo-0'))).toMatchObject([{ text: 'Low tide' }])
    expect(await type('memo-0', 'High tide')).toMatchObject({ status: 200 })
  },
)

test('an undo under a memo that is gone leaves no copy of what it took back, as long as other words by the user stand', async () => {
  const { send, titles, type } = await startWithMemos('Quay')
  await type('memo-0', 'Low tide')
  deleteMemo('memo-0')
  await titles()
  // An edit name other than the one `type` sends, so the reset takes back only this change and
  // 'Low tide' stands again.
  const typo = { segments: linesOf('Low tied'), edit: 'typo' }
  await send('PUT', '/api/recordings/memo-0/transcript', typo)
  const undone = await send('POST', '/api/recordings/memo-0/transcript/reset', { edit: 'typo' })
  expect(undone).toMatchObject({ body: { transcript: { text: 'Low tide' } } })
  expect(withIndex((index) => listSavedTexts(index, 'memo-0'))).toEqual([])
})

/** Nobody has named it: Voice Memos shows the second, and keeps the first. */
const UNNAMED = { ZENCRYPTEDTITLE: '2026-01-01T00:00:00Z', ZCUSTOMLABELFORSORTING: 'New Recording 2' }
const MOLE = { ZENCRYPTEDTITLE: 'Mole', ZCUSTOMLABELFORSORTING: 'Mole' }

test('what was deleted here stays deleted, whatever it was called by then', async () => {
  const { titles, type, setState } = await startWithMemos('Quay', 'Pier')
  await type('memo-0', 'Low tide')
  await type('memo-1', 'High tide')
  // One is deleted while Voice Memos has it, the other when it's gone from there.
  deleteMemo('memo-0')(UNNAMED)
  // This one is gone before it is deleted here, and returns below under a new name. Its id alone
  // has to keep it out.
  const putBack = deleteMemo('memo-1')
  await setState('memo-0', 'deleted')
  await setState('memo-1', 'deleted')
  deleteMemo('memo-0')
  expect(await titles()).toEqual([])
  putBack(MOLE)
  expect(await titles()).toEqual([])
})

test('words from before anything was kept of their memo stay in reach, under its latest name, and count as no newer', async () => {
  const { titles, list } = await startWithMemos('Quay')
  // Written straight to the index, past the server, so nothing is kept of the memo yet.
  withIndex((index) => updateUserTranscript(index, 'memo-0', linesOf('Low tide')))
  const modifiedAt = withIndex((index) => getModifiedAt(index, 'memo-0'))
  await list()
  deleteMemo('memo-0')(UNNAMED)
  // Without this listing, the kept name would still be 'Quay' when the memo goes.
  await list()
  deleteMemo('memo-0')
  expect(await titles()).toEqual(['New Recording 2'])
  // Keeping the memo reuses the time of its last change, so it doesn't look newly edited.
  expect(withIndex((index) => getModifiedAt(index, 'memo-0'))).toBe(modifiedAt)
})

test('nobody waits for a memo to be kept while another process writes, and the next listing makes up for it', async () => {
  const { titles } = await startWithMemos('Quay')
  const other = openServerIndex()
  other.exec('BEGIN IMMEDIATE')
  updateUserTranscript(other, 'memo-0', linesOf('Low tide'))
  // The commit makes the words visible, and the second lock stops the listing from keeping their
  // memo.
  other.exec('COMMIT; BEGIN IMMEDIATE')
  const begun = performance.now()
  expect(await titles()).toEqual(['Quay'])
  // Keeping gives up at once when the index is locked, so the listing is answered without waiting.
  expect(performance.now() - begun).toBeLessThan(4000)
  other.exec('ROLLBACK')
  // The lock is gone, so this listing keeps the memo. It has to come before the deletion.
  await titles()
  deleteMemo('memo-0')
  expect(await titles()).toEqual(['Quay'])
})

test('a snapshot from before anything was kept of memos brings back the words of one that is gone', async () => {
  const { send, list, titles, type } = await startWithMemos('Quay')
  await type('memo-0', 'Low tide')
  const { id } = ((await send('POST', '/api/snapshots')).body as { snapshot: SnapshotSummary }).snapshot
  // Empties the table in the snapshot's own copy of the index; the live one still knows the memo.
  withIndexAt(join(DEFAULT_SNAPSHOTS_DIR, id, 'index/index.sqlite'))((index) =>
    index.exec('DELETE FROM recordings'),
  )
  await type('memo-0', 'High tide')
  deleteMemo('memo-0')
  expect(await titles()).toEqual(['Quay'])
  await send('POST', `/api/snapshots/${id}/restore`)
  // The words are the snapshot's, but the title can't be, as its table was empty.
  expect(await list()).toMatchObject([{ title: 'Quay', transcript: { text: 'Low tide' } }])
})

test('while Voice Memos can’t be read, its memos don’t pass for gone', async () => {
  const { ask, list, type } = await startWithMemos('Quay', 'Pier')
  await type('memo-0', 'Low tide')
  const before = await list()
  renameSync(storePath, `${storePath}.away`)
  // A folder in its place refuses to be opened by anyone, root included.
  mkdirSync(storePath)
  // The listing has to fail as a whole. Answering with an empty store would turn 'Quay' into a
  // gone memo and drop 'Pier'.
  expect((await ask('/api/recordings')).status).toBe(500)
  // The folder must go first, since a file can't be renamed onto a folder.
  rmdirSync(storePath)
  renameSync(`${storePath}.away`, storePath)
  expect(await list()).toEqual(before)
})
