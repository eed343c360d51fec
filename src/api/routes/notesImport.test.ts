import { expect, test } from 'vitest'
import { openServerIndex, startTestServer } from '../../../test/apiServer.ts'
import { useNotes, writtenNote } from '../../../test/notesApp.ts'
import { setAppleNoteLyricOverride, upsertAppleNote } from '../../database/appleNotes.ts'
import { writeSettings } from '../../settings/settings.ts'
import type { ApiRecording, RecordingListResponse } from '../../shared/apiRecording.ts'
import type { ImportResult } from '../../shared/notesImport.ts'

const AT = '2026-03-01T20:00:00.000Z'

/**
 * The title serves as the noteId too, so the tests can name a note by its title. Each note is
 * stored with the verdict 'lyrics', which makes it a candidate from the start.
 */
async function startWithNotes(titles: readonly string[]) {
  const { send } = await startTestServer()
  const index = openServerIndex()
  for (const title of titles) {
    upsertAppleNote(index, {
      noteId: title,
      title,
      bodyText: `${title}\nLow tide`,
      folder: 'iCloud / Lyrics',
      createdAt: AT,
      modifiedAt: AT,
      syncedAt: AT,
      lyricVerdict: 'lyrics',
    })
  }
  // Keeps the status beside the typed body, so that refusals can be compared whole; get below
  // hands back the body alone.
  const post = async <Body>(path: string, body?: unknown) => {
    const reply = await send('POST', `/api/notes-import/${path}`, body)
    return { ...reply, body: reply.body as Body }
  }
  const get = async (path: string) => (await send('GET', `/api/notes-import/${path}`)).body
  const titled = async () => {
    const { recordings } = (await send('GET', '/api/recordings')).body as RecordingListResponse
    return recordings.map(({ title }: ApiRecording) => title).sort()
  }
  return { index, send, post, get, titled }
}

test('every kind of work on an imported track keeps it from being taken back', async () => {
  // Each row holds the note's title, the change that the server should report, the path to PUT to,
  // and the body. A $ in the path becomes the track's id. The first row has null because marking a
  // track as reviewed doesn't count as work, so that track may still be taken back.
  const work: [title: string, change: string | null, path: string, body: (id: string) => unknown][] = [
    ['Same', null, 'labels', (id) => ({ items: [{ id, reviewed: true }] })],
    ['Edited', 'text edited', '$/transcript', () => ({ segments: [{ t: 0, text: 'High tide' }] })],
    [
      'Chords',
      'text edited',
      '$/transcript',
      () => ({ segments: [{ t: 0, text: 'Low tide', chords: 'Am' }] }),
    ],
    ['Named', 'renamed', '$/title', () => ({ title: 'Harbour' })],
    ['Kept', 'Kept', 'labels', (id) => ({ items: [{ id, tags: ['Keepers', 'sung'] }] })],
    ['Held', 'Held', 'labels', (id) => ({ items: [{ id, tags: ['Hold'] }] })],
    ['Tagged', 'tagged Sea', 'labels', (id) => ({ items: [{ id, tags: ['Sea'] }] })],
    ['Rated', 'rated', 'labels', (id) => ({ items: [{ id, rating: 3 }] })],
    ['Noted', 'noted', 'labels', (id) => ({ items: [{ id, note: 'Slower' }] })],
  ]
  const { send, post, get, titled } = await startWithNotes(work.map(([title]) => title))
  const { body } = await post<ImportResult>('import', { noteIds: work.map(([title]) => title) })
  const { batchId, imported } = body
  // Relies on imported having the same order as the noteIds that were sent: the track at position
  // 3 has to be the one for 'Named'.
  for (const [at, [, , path, change]] of work.entries()) {
    const id = imported[at] ?? ''
    const { status } = await send('PUT', `/api/recordings/${path.replace('$', id)}`, change(id))
    expect(status).toBe(200)
  }

  // The reviewed track is split off, so changed[0] belongs to work[1], and the slice below lines
  // up with it.
  const [same, ...changed] = imported
  expect(await get(`batches/${batchId}/changes`)).toEqual({
    unchanged: [same],
    changed: work.slice(1).map(([title, change], at) => ({
      sourceId: changed[at],
      noteId: title,
      title,
      changes: [change],
    })),
  })
  // 'Harbour' stands here for 'Named', which was renamed. The noteId and title in the changes
  // reply still come from the note.
  const others = ['Chords', 'Edited', 'Harbour', 'Held', 'Kept', 'Noted', 'Rated', 'Tagged']
  expect(await titled()).toEqual([...others, 'Same'].sort())
  // Only the boolean true asks for changed tracks to be removed. The string 'yes' doesn't, so the
  // eight changed ones stay.
  const undone = await post(`batches/${batchId}/undo`, { removeChanged: 'yes' })
  expect(undone).toEqual({ status: 200, body: { removed: [same], kept: changed } })
  expect(await titled()).toEqual(others)
  // The batch remains listed after its undo. Its count is still the nine that were imported, while
  // live is 0 even though eight tracks were kept: kept tracks no longer belong to the batch.
  expect(await get('batches')).toMatchObject({ batches: [{ batchId, count: 9, live: 0 }] })
})

test('a track that was renamed and then deleted goes with its import', async () => {
  const { send, post, get } = await startWithNotes(['Quay'])
  const { body } = await post<ImportResult>('import', { noteIds: ['Quay'] })
  const { batchId, imported } = body
  await send('PUT', `/api/recordings/${imported[0]}/title`, { title: 'Harbour' })
  // The rename alone would make the track count as changed. Deleting it afterwards outweighs that,
  // so the undo may remove it and keeps nothing.
  await send('POST', `/api/recordings/${imported[0]}/delete`)
  expect(await get(`batches/${batchId}/changes`)).toEqual({ unchanged: imported, changed: [] })
  expect((await post(`batches/${batchId}/undo`)).body).toEqual({ removed: imported, kept: [] })
})

test('whoever asks for all notes finds those that are no lyrics after the others, and not chosen', async () => {
  const { index, get } = await startWithNotes(['Milk', 'Quay'])
  // Overrides the 'lyrics' verdict that the note was stored with. 'Milk' would come first by name,
  // so its place after 'Quay' shows that the verdict decides the order.
  setAppleNoteLyricOverride(index, 'Milk', 'not')
  const quay = { noteId: 'Quay', verdict: 'lyrics', ticked: true }
  const milk = { noteId: 'Milk', verdict: 'not', ticked: false }
  expect(await get('candidates')).toMatchObject({ candidates: [quay] })
  expect(await get('candidates?all=1')).toMatchObject({ candidates: [quay, milk] })
})

test('fifty notes are one step of a batch, which one undo takes back', async () => {
  const titles = Array.from({ length: 60 }, (_, at) => `Song ${at}`)
  const { post, get, titled } = await startWithNotes(titles)
  const refusal = { status: 400, body: { error: 'Send 1 to 50 notes a step' } }
  // No body at all counts as zero notes and gets the same refusal as sixty, which is over the
  // limit of fifty. Neither creates a batch.
  expect(await post('import')).toEqual(refusal)
  expect(await post('import', { noteIds: titles })).toEqual(refusal)

  const { body } = await post<ImportResult>('import', { noteIds: titles.slice(0, 50) })
  const { batchId } = body
  // The second step overlaps the first on purpose: slice(40) sends 20 notes, of which 40 to 49
  // already have tracks. Only the 10 new ones are imported, which makes 60 tracks and no
  // duplicates. Passing the batchId adds them to the same batch.
  const rest = await post<ImportResult>('import', { noteIds: titles.slice(40), batchId })
  expect(rest.body.imported).toHaveLength(10)
  expect(await titled()).toHaveLength(60)
  expect(await get('candidates')).toEqual({ candidates: [], syncOn: false, step: 50 })
  // One undo covers both steps, 50 and 10 tracks. Afterwards all sixty notes can be found as
  // candidates again.
  expect(await post(`batches/${batchId}/undo`)).toMatchObject({ body: { removed: { length: 60 }, kept: [] } })
  expect(await get('candidates?all=1')).toMatchObject({ candidates: { length: 60 } })
  // An unknown batch is no failure; it simply has nothing to remove or keep.
  expect(await post('batches/none/undo')).toEqual({ status: 200, body: { removed: [], kept: [] } })
})

test('an import that fails says why, and leaves nothing', async () => {
  const { index, post, get } = await startWithNotes(['Quay'])
  // Makes the database refuse the insert with a known message, which has to reach the reply. The
  // empty list of batches then shows that the failed step left no batch behind.
  index.exec(`CREATE TRIGGER full BEFORE INSERT ON note_imports BEGIN SELECT RAISE(ABORT, 'No room'); END`)
  expect(await post('import', { noteIds: ['Quay'] })).toEqual({ status: 500, body: { error: 'No room' } })
  expect(await get('batches')).toEqual({ batches: [] })
})

test('an undo keeps what was tidied away in Notes just before, as far as Notes can be asked', async () => {
  const words = (title: string) => writtenNote(title, `${title}\nLow tide`)
  const { hold, refuse, allow } = useNotes()
  const holdNotes = (...notes: object[]) => hold([{ name: 'iCloud', folders: [{ name: 'Lyrics', notes }] }])
  const { send, post, get } = await startWithNotes([])
  writeSettings({ appleNotesSyncEnabled: true })
  const importAll = async () => {
    // Puts all three notes back as they were before each import, so the second call also undoes
    // what tidyUp did.
    holdNotes(words('Quay'), words('Pier'), words('Bell'))
    await send('POST', '/api/apple-notes/sync')
    return (await post<ImportResult>('import', { noteIds: ['Quay', 'Pier', 'Bell'] })).body
  }
  // 'Quay' stays as it was, 'Pier' gets other words and a later modification date, and 'Bell' is
  // left out. That covers both ways of tidying a note: rewriting it and removing it.
  const tidyUp = () => {
    const modificationDate = '2026-05-01T10:00:00.000Z'
    holdNotes(words('Quay'), { ...writtenNote('Pier', 'Pier\nMilk'), modificationDate })
  }

  const first = await importAll()
  const [quay, ...tidied] = first.imported
  tidyUp()
  // No question about changes came before this undo, so the undo has to read Notes itself. Without
  // that it would see only the old copies and take 'Pier' and 'Bell' back too.
  expect(await post(`batches/${first.batchId}/undo`)).toMatchObject({
    body: { removed: [quay], kept: tidied },
  })
  const second = await importAll()
  // Only 'Quay' is imported again, since the tracks of the other two were kept.
  expect(second.imported).toHaveLength(1)
  holdNotes()
  // The note is gone by now, but Notes can't be asked. The answer then rests on the copies from
  // the last sync, in which nothing changed; once Notes answers again, the same question finds the
  // note missing.
  refuse('osascript', 'Notes is busy')
  expect(await get(`batches/${second.batchId}/changes`)).toEqual({ unchanged: second.imported, changed: [] })
  allow('osascript')
  expect(await get(`batches/${second.batchId}/changes`)).toMatchObject({
    unchanged: [],
    changed: [{ changes: ['no longer in Notes'] }],
  })
})

test('a track that is still typed on while its import is taken back comes back to stay', async () => {
  const { send, post, get, titled } = await startWithNotes(['Quay', 'Pier'])
  const { body } = await post<ImportResult>('import', { noteIds: ['Quay'] })
  const [id = ''] = body.imported
  await post(`batches/${body.batchId}/undo`)
  const segments = [{ t: 0, text: 'High tide', chords: 'Am' }]
  // The track is gone, so saving to it fails. Sending the same id and segments as a new note
  // brings it back under its old id, which keeps the words typed in the meantime.
  expect(await send('PUT', `/api/recordings/${id}/transcript`, { segments })).toMatchObject({ status: 404 })
  expect(await send('POST', '/api/new-note', { id, segments })).toEqual({ status: 200, body: { id } })
  // This finishes what an undo that was killed had still to do.
  await post('import', { noteIds: ['Pier'] })
  // The second import mustn't sweep away the track that came back, although its id was once part
  // of an undone batch.
  expect(await titled()).toEqual(['Pier', 'Quay'])
  expect((await send('GET', `/api/recordings/${id}`)).body).toMatchObject({ transcript: { segments } })
  // Both notes have a track again, so neither is offered, not even when all are asked for.
  expect(await get('candidates?all=1')).toMatchObject({ candidates: [] })
})
