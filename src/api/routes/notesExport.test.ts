/*
 * Tests the export of lyrics to Apple Notes through the server's routes, against a simulated Notes
 * whose content lies in notes.json. startSung sets up the library and returns the shared helpers:
 * sendNote sends one track, exportAll sends all and waits for the end, held reads back what was
 * exported, and hold overwrites what Notes contains. A typical test sends a track, changes its
 * words in the index or its note in Notes, sends again, and compares the reported outcome with the
 * notes held. Some tests call startLyricsExport directly, with loaders of their own, to act in the
 * middle of an export.
 */
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { openServerIndex, recordingOf, startTestServer } from '../../../test/apiServer.ts'
import { useNotes, writtenNote } from '../../../test/notesApp.ts'
import { storeSungTake } from '../../../test/sungTake.ts'
import { lyricsExportStatus, startLyricsExport } from '../../apple-notes/lyricsExport.ts'
import { noteContentHash } from '../../apple-notes/writeNote.ts'
import { runFfmpeg } from '../../audio/runFfmpeg.ts'
import { getAppleNote, upsertAppleNote } from '../../database/appleNotes.ts'
import { markAppleNoteCopy } from '../../database/appleNoteVersions.ts'
import { setRecordingState } from '../../database/recordingState.ts'
import { updateUserTitle } from '../../database/titleSuggestions.ts'
import { updateUserTranscript } from '../../database/userTranscripts.ts'
import { withIndex } from '../../database/withIndex.ts'
import { markFirstUseComplete } from '../../profile/firstUse.ts'
import { writeSettings } from '../../settings/settings.ts'
import type { LyricsExportStatus } from '../../shared/notesExport.ts'
import type { ImportResult } from '../../shared/notesImport.ts'
import type { SnapshotSummary } from '../../shared/snapshots.ts'

interface HeldNote {
  id: string
  name: string
  body: string
  attachments: { name: string }[]
}

const own = writtenNote('own', 'Quay\nLow tide')
const OWN_ALONE = [{ name: 'iCloud', folders: [{ name: 'Notes', notes: [own] }] }]
/**
 * Stands for what the user did in Notes: hold(ownAnd(x)) leaves x as the only exported note. The
 * user's own folder has to stay first, since held tells the two apart by position.
 */
const ownAnd = (...notes: object[]) => {
  const folders = [
    { name: 'Notes', notes: [own] },
    { name: 'PelluCrane', notes },
  ]
  return [{ name: 'iCloud', folders }]
}

/**
 * A library of sung takes, or the home's own without any. Notes holds one of the user's own with the same words, which stays
 * as it is.
 */
async function startSung(notes: ReturnType<typeof useNotes>, titles = ['Quay']) {
  const sound = join(notes.state, 'take.m4a')
  await runFfmpeg(['-f', 'lavfi', '-i', 'sine=d=1', sound])
  // The title serves as the id too. The id stays when the title changes, so sendNote('Quay') still
  // means the same track after it has been renamed to Pier.
  const recordings = titles.map((title) => recordingOf(title, { title, resolvedBackupPath: sound }))
  const { send, ask } = await startTestServer(recordings.length ? { recordings } : {})
  const index = openServerIndex()
  for (const title of titles) storeSungTake(index, title, ['Low tide'])
  // Each reading also checks that the user's own note is untouched; a test that changes that note
  // itself passes the new state as asIs. Before the first export there is no second folder, which
  // gives an empty list.
  const held = (asIs = own): HeldNote[] => {
    const [{ folders }] = JSON.parse(readFileSync(join(notes.state, 'notes.json'), 'utf8'))
    expect(folders[0]).toEqual({ name: 'Notes', notes: [asIs] })
    return folders[1]?.notes ?? []
  }
  const exportAll = async () => {
    await send('POST', '/api/notes/export-lyrics')
    // The callback gives false while the export runs, which keeps waitUntil polling, and the
    // status itself afterwards, which becomes the result. A failed export is returned too, not
    // thrown.
    return vi.waitUntil(
      async () => {
        const { body } = await send('GET', '/api/notes/export-lyrics')
        const status = body as LyricsExportStatus
        return status.state !== 'running' && status
      },
      { timeout: 60_000 },
    )
  }
  const sendNote = (id: string, body?: unknown) => send('POST', `/api/recordings/${id}/export-note`, body)
  return { ...notes, send, ask, index, held, exportAll, sendNote }
}

test('a track has one note, whichever way its words go there, and the sound is in it', async () => {
  const { index, state, held, hold, exportAll, sendNote } = await startSung(useNotes(OWN_ALONE))
  const reply = { ok: true, noteTitle: 'Quay', audio: 'attached' }
  expect(await sendNote('Quay')).toEqual({ status: 200, body: { ...reply, outcome: 'created' } })
  expect(await sendNote('Quay')).toMatchObject({ body: { outcome: 'unchanged', audio: 'unchanged' } })
  // The single send and the full export share their record of what was sent, so the full one finds
  // nothing to do.
  expect(await exportAll()).toMatchObject({ state: 'done', total: 1, unchanged: 1 })

  // New words take the sound away, and Notes can't read from everywhere.
  updateUserTitle(index, 'Quay', 'Quay / day')
  expect(await exportAll()).toMatchObject({ updated: 1, soundless: [], error: null })
  // The slash can't stay in the file name: 'Quay / day' is attached as 'Quay - day.m4a', while the
  // note keeps the title as typed.
  expect(held()).toMatchObject([{ attachments: [{ name: 'Quay - day.m4a' }] }])
  // This file names the folder from which the simulated Notes can read. With '/nowhere' the words
  // still arrive, but attaching the sound fails.
  writeFileSync(join(state, 'notes.reads'), '/nowhere')
  updateUserTitle(index, 'Quay', 'Quay / night')
  // Missing sound isn't a failed note: it counts as updated, error stays null, and soundless names
  // the track.
  expect(await exportAll()).toMatchObject({ updated: 1, soundless: ['Quay / night'], error: null })
  expect(held()).toMatchObject([{ name: 'Quay / night', attachments: [] }])
  writeFileSync(join(state, 'notes.reads'), process.env.PELLUCRANE_VIDEO_DIR ?? '')
  // The words are already there, so only the sound that failed before is made up for.
  expect(await sendNote('Quay')).toMatchObject({ body: { outcome: 'unchanged', audio: 'attached' } })
  expect(held()).toMatchObject([{ attachments: [{ name: 'Quay - night.m4a' }] }])

  // The user throws the note away.
  hold(OWN_ALONE)
  writeFileSync(join(state, 'notes.reads'), '/nowhere')
  // The title in the body is trimmed, ' Pier ' to 'Pier'. The lost note is created anew, and the
  // reply is still 200 though the sound failed, with the reason in audioError.
  expect(await sendNote('Quay', { title: ' Pier ' })).toEqual({
    status: 200,
    body: {
      ok: true,
      noteTitle: 'Pier',
      outcome: 'created',
      audio: 'failed',
      audioError: "Notes wouldn't take the file: The file couldn’t be opened. (-10000)",
    },
  })
  expect(held()).toHaveLength(1)
})

test('what the user writes into a sent note stays, and a note that Notes made unheard is not made again', async () => {
  const { index, refuse, allow, held, hold, exportAll } = await startSung(useNotes(OWN_ALONE))
  await exportAll()
  const [sent] = held()
  // The verse is added after the sent words, which remain whole. That is why the next export calls
  // the note unchanged.
  const written = { ...sent, body: `${sent?.body}<div>and a verse more</div>` }
  hold(ownAnd(written))
  expect(await exportAll()).toMatchObject({ unchanged: 1 })
  updateUserTitle(index, 'Quay', 'Pier')
  // The edited note may not be overwritten, so the new title needs a new note, and refusing
  // create-copy makes just that step fail.
  refuse('create-copy', 'AppleEvent timed out. (-1712)')
  expect(await exportAll()).toMatchObject({ failed: 1 })
  allow('create-copy')
  const body = sent?.body.replace('Quay', 'Pier')
  // The note that Notes did create in spite of the timeout. It has an id the export never heard
  // of, but exactly the words it had sent, and by these it is recognized below: created stays 0.
  const late = { ...sent, id: 'late', name: 'Pier', body }
  hold(ownAnd(written, late))
  expect(await exportAll()).toMatchObject({ unchanged: 1, created: 0 })
  updateUserTitle(index, 'Quay', 'Bell')
  // Notes has the new words, and the app was killed before it heard that.
  hold(ownAnd(written, { ...late, body: body?.replace('Pier', 'Bell') }))
  // The body already says Bell while the name still says Pier. Since the body matches the words
  // about to be sent, it isn't taken for the user's edit, and the note is updated in place instead
  // of getting a second one beside it.
  expect(await exportAll()).toMatchObject({ updated: 1 })
  expect(held()).toMatchObject([written, { id: 'late', name: 'Bell' }])
})

test('a gap between verses goes into a sent note, and makes no second one beside what the user wrote there', async () => {
  const { index, held, hold, exportAll } = await startSung(useNotes(OWN_ALONE), ['Quay', 'Pier'])
  // Gives both tracks the same lines, so that the edited and the unedited note go through the same
  // change.
  const sing = (...lines: string[]) => {
    for (const id of ['Quay', 'Pier']) {
      updateUserTranscript(
        index,
        id,
        lines.map((text) => ({ t: 0, text })),
      )
    }
  }
  sing('Low tide', 'and home')
  await exportAll()
  // Newly created notes come first in the folder, so the later of the two tracks is the first
  // here.
  const [pier, quay] = held()
  const written = { ...quay, body: `${quay?.body}<div>and a verse more</div>` }
  hold(ownAnd(pier ?? {}, written))
  sing('Low tide', '', 'and home')
  // The untouched Pier note is rewritten with the gap. The Quay note has the user's verse and
  // can't be rewritten, but an empty line alone is no reason for a second note, so it counts as
  // unchanged.
  expect(await exportAll()).toMatchObject({ updated: 1, unchanged: 1, created: 0 })
  expect(held()).toMatchObject([{ body: expect.stringContaining('<div><br></div>') }, written])
})

test.each(['beside', 'in place of'])(
  'a recording that the user made in a sent note, %s the one there, stays',
  async (where) => {
    const { index, hold, held, exportAll, sendNote } = await startSung(useNotes(OWN_ALONE))
    await sendNote('Quay')
    const [sent] = held()
    // In the 'in place of' case the note has one attachment before and after, so the number of
    // attachments wouldn't give the user's recording away.
    const left = where === 'beside' ? (sent?.attachments ?? []) : []
    const recordedIn = { ...sent, attachments: [...left, { name: 'New Recording.m4a' }] }
    hold(ownAnd(recordedIn))
    updateUserTitle(index, 'Quay', 'Pier')
    // Rewriting the note would lose the recording, so the renamed track gets a new note and the
    // old one is left as it is; besideChanged counts such cases.
    expect(await exportAll()).toMatchObject({ created: 1, updated: 0, besideChanged: 1 })
    expect(held()).toMatchObject([{ name: 'Pier' }, recordedIn])
  },
)

test('a recording that the user made in a sent note stays, though it is called as the track is', async () => {
  const { index, hold, held, exportAll, sendNote } = await startSung(useNotes(OWN_ALONE), ['New Recording'])
  await exportAll()
  const [sent] = held()
  // The sent sound has this very name, as the track is called New Recording. The name alone
  // therefore can't show whose recording it is.
  const recordedIn = { ...sent, attachments: [{ name: 'New Recording.m4a' }] }
  hold(ownAnd(recordedIn))
  // sendNote puts the id into the path as given, so the space has to be encoded here.
  expect(await sendNote('New%20Recording')).toMatchObject({ body: { audio: 'unchanged' } })
  updateUserTitle(index, 'New Recording', 'Pier')
  expect(await exportAll()).toMatchObject({ created: 1, updated: 0 })
  expect(held()).toMatchObject([{ name: 'Pier' }, recordedIn])
})

test('a sent recording stays in Notes when it is nowhere else any more', async () => {
  const { index, state, held, sendNote } = await startSung(useNotes(OWN_ALONE))
  await sendNote('Quay')
  const [sent] = held()
  // New words cost a note its sound, which then has to be attached again from the file. With the
  // file gone that would lose the last copy, so the words must go into a second note.
  rmSync(join(state, 'take.m4a'))
  updateUserTitle(index, 'Quay', 'Pier')
  // Nobody changed the first one.
  const body = {
    ok: true,
    noteTitle: 'Pier',
    outcome: 'created',
    audio: 'failed',
    audioError: expect.anything(),
  }
  expect(await sendNote('Quay')).toEqual({ status: 200, body })
  // The first note is compared whole, with its attachments: the sound has to be in it still.
  expect(held()).toMatchObject([{ name: 'Pier' }, sent ?? {}])
})

test('sound that Notes took unheard isn’t taken for the user’s', async () => {
  const { index, state, refuse, allow, held, hold, sendNote } = await startSung(useNotes(OWN_ALONE))
  refuse('attach-audio', 'AppleEvent timed out. (-1712)')
  expect(await sendNote('Quay')).toMatchObject({ body: { audio: 'failed' } })
  allow('attach-audio')
  const [sent] = held()
  // Notes reported a timeout but took the sound after all. The attachment comes from the take's
  // own file, unlike a recording made by the user, so the note may be rewritten: updated, not
  // created.
  hold(ownAnd({ ...sent, attachments: [{ name: 'Quay.m4a', file: join(state, 'take.m4a') }] }))
  updateUserTitle(index, 'Quay', 'Pier')
  expect(await sendNote('Quay')).toMatchObject({ body: { outcome: 'updated', audio: 'attached' } })
})

test('a track whose words are gone from its note is sent anew, not called sent', async () => {
  const { held, hold, sendNote } = await startSung(useNotes(OWN_ALONE))
  await sendNote('Quay')
  const [sent] = held()
  // The title is left and the words are gone, so finding the note isn't enough to call the track
  // sent.
  const emptied = { ...sent, body: '<h1>Quay</h1><div>Call Ida</div>' }
  hold(ownAnd(emptied))
  // For a single track besideChanged is a flag; in the status of a full export it is a count.
  const beside = { outcome: 'created', audio: 'attached', besideChanged: true }
  expect(await sendNote('Quay')).toMatchObject({ body: beside })
  expect(held()).toMatchObject([{ body: expect.stringContaining('Low tide') }, emptied])
})

test('a note that was edited here goes beside the user’s own, whatever happens to the two in Notes', async () => {
  const { send, held, hold, exportAll } = await startSung(useNotes(OWN_ALONE), [])
  writeSettings({ appleNotesSyncEnabled: true })
  const sync = () => send('POST', '/api/apple-notes/sync')
  // Brings the user's note into the library, where the edit that follows needs to find it.
  await sync()
  await send('POST', '/api/apple-notes/own/edit', { bodyText: 'Quay\nHigh tide' })
  expect(await exportAll()).toMatchObject({ total: 1, created: 1 })
  expect(await exportAll()).toMatchObject({ unchanged: 1 })
  const [copy] = held()
  expect(copy).toMatchObject({ name: 'Quay (via Pellucrane)', body: expect.stringContaining('High tide') })

  // Two things happen at once: the user's note gets other words and a later date, and the exported
  // copy disappears along with its folder.
  const changed = {
    ...own,
    ...writtenNote('own', 'Quay\nNo tide'),
    modificationDate: '2026-04-01T10:00:00.000Z',
  }
  hold([{ name: 'iCloud', folders: [{ name: 'Notes', notes: [changed] }] }])
  await sync()
  expect(await exportAll()).toMatchObject({ created: 1 })
  // The new copy has the words edited in the app, not the 'No tide' that the user's note has
  // meanwhile. held gets the changed note, as its check against own would fail.
  expect(held(changed)).toMatchObject([{ name: copy?.name, body: copy?.body }])
})

test('a restore waits for an export, of which there is one at a time', async () => {
  const { send } = await startTestServer({ recordings: [] })
  let endLoading = () => {}
  // Keeps the export in its loading phase until endLoading is called, so both requests below are
  // sure to meet a running one.
  const loading = new Promise<[]>((resolve) => {
    endLoading = () => resolve([])
  })
  startLyricsExport({
    loadItems: () => loading,
    withIndex,
    hasSound: async () => false,
    sendSound: async () => true,
  })
  const running = { state: 'running', total: 0, errorCode: null }
  // The second start doesn't begin another export but answers with the status of the running one,
  // whose total is 0 while the items are still loading.
  expect(await send('POST', '/api/notes/export-lyrics')).toMatchObject({ status: 202, body: running })
  const error = 'Wait for the export to Apple Notes to finish (or cancel it), then restore.'
  // No snapshot with this id was made, so the 409 shows that the running export is checked for
  // first.
  expect(await send('POST', '/api/snapshots/any/restore')).toEqual({
    status: 409,
    body: { error, code: 'busy' },
  })
  endLoading()
  await expect.poll(lyricsExportStatus).toMatchObject({ state: 'failed', errorCode: 'unsupported' })
})

test('a track that is sent while all are exported gets no second note', async () => {
  const { held, exportAll, sendNote } = await startSung(useNotes(OWN_ALONE))
  // Three ways to the same track at once. If each looked for an existing note before another had
  // written its own, there would be several.
  await Promise.all([exportAll(), sendNote('Quay'), sendNote('Quay')])
  expect(held()).toHaveLength(1)
})

test('a track that is sent while all are exported ends with its latest words', async () => {
  const { index, held, sendNote } = await startSung(useNotes(OWN_ALONE), ['Pier', 'Quay'])
  await sendNote('Pier')
  await sendNote('Quay')
  let words = 'No tide'
  startLyricsExport({
    // Builds the words at the time of each call, so a list loaded at the start still says 'No
    // tide' for Quay. Only loading again before Quay's turn gives 'Higher tide'.
    loadItems: async () =>
      ['Pier', 'Quay'].map((sourceId) => {
        const html = `<h1>${sourceId}</h1><div>${words}</div>`
        return { sourceId, title: sourceId, html, contentHash: noteContentHash(html) }
      }),
    withIndex,
    hasSound: async () => true,
    async sendSound({ sourceId }) {
      // The words are changed just once, during Pier's turn, while Quay is still to come.
      if (sourceId === 'Quay') return true
      updateUserTranscript(index, 'Quay', [{ t: 0, text: 'High tide' }])
      await sendNote('Quay')
      words = 'Higher tide'
      return true
    },
  })
  await expect.poll(() => lyricsExportStatus().state).toBe('done')
  expect(lyricsExportStatus()).toMatchObject({ updated: 2, error: null })
  expect(held().find(({ name }) => name === 'Quay')?.body).toContain('Higher tide')
})

test('an import that is taken back while all are exported gets no more notes', async () => {
  const { index, held } = await startSung(useNotes(OWN_ALONE))
  startLyricsExport({
    async loadItems() {
      // The deletion happens while the list is being put together and the list still has note:1,
      // so the export itself must check the state before it writes. It drops out of total as well,
      // leaving 1.
      setRecordingState(index, 'note:1', 'deleted')
      return ['note:1', 'note:2'].map((sourceId) => {
        const html = `<h1>${sourceId}</h1>`
        return { sourceId, title: sourceId, html, contentHash: noteContentHash(html) }
      })
    },
    withIndex,
    hasSound: async () => false,
    sendSound: async () => true,
  })
  await expect.poll(() => lyricsExportStatus().state).toBe('done')
  expect(lyricsExportStatus()).toMatchObject({ total: 1, done: 1, created: 1 })
  expect(held().map(({ name }) => name)).toEqual(['note:2'])
})

test('after a restore the notes get the restored words, and no track gets a second note', async () => {
  const { send, index, held, exportAll, sendNote } = await startSung(useNotes(OWN_ALONE), ['Quay', 'Pier'])
  await sendNote('Quay')
  const { body } = await send('POST', '/api/snapshots')
  updateUserTranscript(index, 'Quay', [{ t: 0, text: 'High tide' }])
  index.close()
  await sendNote('Quay')
  // Pier is first sent after the snapshot, so the restored library is older than its note. The
  // export must still recognize that note, hence unchanged: 1 and created: 0.
  await sendNote('Pier')
  const { id } = (body as { snapshot: SnapshotSummary }).snapshot
  expect(await send('POST', `/api/snapshots/${id}/restore`)).toMatchObject({ status: 200 })
  // Quay is the updated one: Notes holds 'High tide' from after the snapshot, while the restored
  // track says 'Low tide' again.
  expect(await exportAll()).toMatchObject({ created: 0, updated: 1, unchanged: 1 })
  expect(held().find(({ name }) => name === 'Quay')?.body).toContain('Low tide')
})

test('after a Start over, the words that the user had typed stay in Notes beside those that are heard anew', async () => {
  const { send, index, held, exportAll, sendNote } = await startSung(useNotes(OWN_ALONE), ['Quay', 'Pier'])
  updateUserTranscript(index, 'Quay', [{ t: 0, text: 'High tide' }])
  await exportAll()
  markFirstUseComplete()
  expect(await send('POST', '/api/profile/start-over')).toMatchObject({ status: 200 })
  for (const id of ['Quay', 'Pier']) storeSungTake(index, id, ['Low tide'])
  // Pier's note has the same words as before and is used again. Quay's has typed words that exist
  // nowhere else after the Start over, so 'Low tide' goes into a new note.
  expect(await exportAll()).toMatchObject({ created: 1, updated: 0, unchanged: 1, besideChanged: 0 })
  expect(held().some(({ body }) => body.includes('High tide'))).toBe(true)
  // The track now belongs to its new note, so sending it by itself finds the words there and makes
  // no third.
  expect(await sendNote('Quay')).toMatchObject({ body: { outcome: 'unchanged' } })
})

test.each(['undone', 'lost in a restore'])(
  'a song whose import was %s has one note, also when it is imported again',
  async (how) => {
    const { send, index, held, exportAll } = await startSung(useNotes(OWN_ALONE), [])
    index.close()
    writeSettings({ appleNotesSyncEnabled: true })
    await send('POST', '/api/apple-notes/sync')
    // Taken before the import, so that restoring it takes the imported track away again.
    const { body } = await send('POST', '/api/snapshots')
    const importOwn = async () =>
      (await send('POST', '/api/notes-import/import', { noteIds: ['own'] })).body as ImportResult
    const { batchId, imported } = await importOwn()
    await send('PUT', `/api/recordings/${imported[0]}/title`, { title: 'Harbour' })
    expect(await exportAll()).toMatchObject({ created: 1 })
    // The track has been renamed since the import, and the undo is told to remove it all the same.
    const goBack =
      how === 'undone'
        ? send('POST', `/api/notes-import/batches/${batchId}/undo`, { removeChanged: true })
        : send('POST', `/api/snapshots/${(body as { snapshot: SnapshotSummary }).snapshot.id}/restore`)
    expect(await goBack).toMatchObject({ status: 200 })
    await importOwn()
    // The new import has to take over the note that the first one left behind, though that was
    // sent under the title Harbour.
    expect(await exportAll()).toMatchObject({ total: 1, created: 0, failed: 0 })
    expect(held()).toHaveLength(1)
  },
)

test('a track that a restore brings back gets a note of its own again, since another took over the one it had', async () => {
  const { send, index, held, exportAll } = await startSung(useNotes(OWN_ALONE), [])
  writeSettings({ appleNotesSyncEnabled: true })
  await send('POST', '/api/apple-notes/sync')
  const importOwn = async () =>
    (await send('POST', '/api/notes-import/import', { noteIds: ['own'] })).body as ImportResult
  const { batchId } = await importOwn()
  await exportAll()
  // As an earlier version left it.
  index.exec('UPDATE lyric_note_exports SET lyrics_hash = NULL')
  index.close()
  const { body } = await send('POST', '/api/snapshots')
  await send('POST', `/api/notes-import/batches/${batchId}/undo`)
  const { imported } = await importOwn()
  // The second import takes over the note of the first, since the words are the same.
  expect(await exportAll()).toMatchObject({ unchanged: 1 })
  const segments = [{ t: 0, text: 'High tide' }]
  await send('PUT', `/api/recordings/${imported[0]}/transcript`, { segments })
  await exportAll()
  await send('POST', `/api/snapshots/${(body as { snapshot: SnapshotSummary }).snapshot.id}/restore`)
  // The note now says 'High tide' for the second import. The restored track mustn't claim it back,
  // or those words would be overwritten, so it gets one of its own.
  expect(await exportAll()).toMatchObject({ created: 1, unchanged: 1 })
  const words = held().map((note) => /(Low|High) tide/.exec(note.body)?.[0])
  // Sorted because only the words matter here, not the order of the notes.
  expect(words.sort()).toEqual(['High tide', 'Low tide'])
})

test.each(['with all lyrics', 'by itself'])(
  'a recording made on a typed track has the note of that track when it is sent %s',
  async (how) => {
    const { send, ask, held, exportAll, sendNote } = await startSung(useNotes(OWN_ALONE), [])
    const post = async (path: string, body?: unknown) =>
      (await send('POST', `/api/${path}`, body)).body as { id: string }
    const { id: fromNote } = await post('new-note', { segments: [{ t: 0, text: 'Low tide' }] })
    await exportAll()
    // fromNote ties the take to the typed track. The take has an id of its own, so without that
    // tie its export would make a second note.
    const { id } = await post('new-recording', { sampleRate: 48_000, channels: 1, inputName: null, fromNote })
    await ask(`/api/takes/${id}/audio?offset=0`, { method: 'POST', body: new Uint8Array(96_000) })
    await post(`takes/${id}/finish`)
    await send('PUT', `/api/recordings/${id}/transcript`, { segments: [{ t: 0, text: 'High tide' }] })
    if (how === 'by itself') await sendNote(id)
    else await exportAll()
    expect(held()).toMatchObject([{ body: expect.stringContaining('High tide') }])
  },
)

test('the note of a deleted take stays as it is when another has the same words, since it holds the sound', async () => {
  const { index, held, sendNote } = await startSung(useNotes(OWN_ALONE), ['Quay', 'Pier'])
  await sendNote('Quay')
  const [sent] = held()
  setRecordingState(index, 'Quay', 'deleted')
  // Equal words aren't enough to take over a note left by a deleted track: this one has the sound
  // of another take in it, so Pier gets its own.
  expect(await sendNote('Pier')).toMatchObject({ body: { outcome: 'created' } })
  expect(held()).toMatchObject([{ name: 'Pier' }, sent ?? {}])
})

test('what has no words is not sent, and a refusal is told before anything is written', async () => {
  const { index, refuse, held, exportAll, sendNote } = await startSung(useNotes(OWN_ALONE), ['Quay', 'Hum'])
  storeSungTake(index, 'Hum', [])
  expect(await sendNote('Hum')).toEqual({ status: 404, body: { error: 'No transcript to export' } })
  // A body of null is refused, while the call above without a body is accepted.
  expect(await sendNote('Quay', null)).toEqual({ status: 400, body: { error: 'Body must be JSON' } })
  refuse('osascript', 'Not authorized to send Apple events to Notes. (-1743)')
  const error = expect.stringContaining('Pellucrane needs permission to control Notes.')
  expect(await sendNote('Quay')).toEqual({ status: 403, body: { error, code: 'not_authorized' } })
  // The missing permission stops the whole export, so done stays 0 instead of one failure being
  // counted for each track. Hum has no words and isn't in total.
  expect(await exportAll()).toMatchObject({
    state: 'failed',
    total: 1,
    done: 0,
    error,
    errorCode: 'not_authorized',
  })
  expect(held()).toEqual([])
})

test('one note that fails keeps no other from being written; working versions go beside their notes', async () => {
  const { index, refuse, allow, held, exportAll } = await startSung(useNotes(OWN_ALONE), [
    'Quay',
    'Chart',
    'Archived',
    'Blank',
  ])
  // Of the four tracks, two count: a lone space is no words, and a trashed track is left out, but
  // Chart stays because chords are enough. With the working version added below, total is 3.
  storeSungTake(index, 'Blank', [' '])
  updateUserTranscript(index, 'Chart', [{ t: 0, text: '', chords: 'Am' }])
  setRecordingState(index, 'Archived', 'trashed')
  const at = '2026-03-01T20:00:00.000Z'
  const mirrored = { folder: 'iCloud / Notes', createdAt: at, modifiedAt: at, syncedAt: at }
  upsertAppleNote(index, { ...mirrored, noteId: 'own', title: 'Quay', bodyText: 'Quay\nLow tide' })
  upsertAppleNote(index, { ...mirrored, noteId: 'version', title: 'Quay (via PelluCrane)', bodyText: 'High' })
  const original = getAppleNote(index, 'own')
  // Marks the second note as the working version of the first, which makes it something to export.
  // The user's own note isn't.
  if (original) markAppleNoteCopy(index, 'version', original)
  refuse('create-copy', 'AppleEvent timed out. (-1712)')
  // Failures of single notes count as done, and the state is 'done' rather than 'failed'. error
  // has the message, and errorCode stays null.
  expect(await exportAll()).toMatchObject({
    state: 'done',
    total: 3,
    done: 3,
    failed: 3,
    error: 'Could not create the copy in Apple Notes: AppleEvent timed out. (-1712)',
    errorCode: null,
  })
  allow('create-copy')
  // Nothing was recorded as sent for the failed ones, so the next export creates all three.
  expect(await exportAll()).toMatchObject({ created: 3, failed: 0, error: null })
  expect(held().map(({ name }) => name)).toEqual(['Quay (via Pellucrane)', 'Chart', 'Quay'])
})
