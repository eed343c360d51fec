/*
 * Runs importing, offering and undoing of notes against a real index and takes folder in a
 * temporary place, so that rows and sidecar files are checked together. A test fills the note
 * mirror, calls `importNotes`, and reads the outcome back through the transcripts, the batches and
 * `TakeSource`. The `batchId` that an import answers ties its steps together and is what
 * `batchChanges` and `undoImport` go by. Several tests then change a note, a track or a recording
 * between import and undo, because that decides what may be taken back and what is offered again.
 */
import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Database } from 'better-sqlite3'
import { expect, onTestFinished, test } from 'vitest'
import { indexIn, leftByKills } from '../../test/killed.ts'
import { addAppleNoteLink, removeAppleNoteLink } from '../database/appleNoteLinks.ts'
import {
  deleteAppleNotes,
  getAppleNote,
  setAppleNoteLyricOverride,
  setAppleNoteTriage,
  upsertAppleNote,
} from '../database/appleNotes.ts'
import { markAppleNoteCopy } from '../database/appleNoteVersions.ts'
import { listNoteImportBatches } from '../database/noteImports.ts'
import { getRecordingState, setRecordingState } from '../database/recordingState.ts'
import { getTranscript } from '../database/transcripts.ts'
import { updateUserTranscript } from '../database/userTranscripts.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { TakeSource } from '../library/sources/takeSource.ts'
import { adoptNotes } from '../takes/adoptNotes.ts'
import { writeTakeSidecar } from '../takes/sidecar.ts'
import { importCandidates } from './importCandidates.ts'
import { finishImports, importNotes } from './lyricsImport.ts'
import { batchChanges, undoImport } from './undoImport.ts'

/**
 * One fixed moment for a note's creation, change and sync, so that a track's `recordedAt` can be
 * compared exactly.
 */
const AT = '2026-03-01T20:00:00.000Z'

/** A library with notes in its mirror. Each is a line a note, or a title with its words. */
function openLibrary(notes: Record<string, string>) {
  // The takes folder is only named here, not made: `importNotes` creates it when it first runs.
  const folder = makeTempFolder('pellucrane-import-')
  const index = indexIn(folder)
  // The index is closed before its folder goes, since its database file lies in there.
  onTestFinished(() => {
    index.close()
    removeFolder(folder)
  })
  for (const [noteId, bodyText] of Object.entries(notes)) addNote(index, noteId, bodyText)
  return { folder, index, takes: join(folder, 'takes') }
}

/**
 * The first line becomes the title, and an empty first line gives an empty title rather than null.
 * `facts` is spread last so that it wins over the defaults. Calling this again with a known id
 * replaces what the mirror holds, which is how later tests edit a note.
 */
const addNote = (index: Database, noteId: string, bodyText: string, facts = {}) =>
  upsertAppleNote(index, {
    noteId,
    title: bodyText.split('\n')[0] ?? null,
    bodyText,
    folder: 'iCloud / Lyrics',
    createdAt: AT,
    modifiedAt: AT,
    syncedAt: AT,
    lyricVerdict: 'lyrics',
    lyricScore: 0.5,
    ...facts,
  })

/**
 * Sorted, because the ids hold random UUIDs and the folder's order means nothing. Planned notes,
 * whose names begin with a dot, don't count as tracks here.
 */
const tracksIn = async (folder: string) =>
  (await new TakeSource(folder).listRecordings()).map(({ sourceId }) => sourceId).sort()

test('notes become tracks with their words, each once and only so many in a step', async () => {
  const { index, takes } = openLibrary({
    quay: 'Quay\n\n\nLow  tide\n\n  out\n\n',
    blank: '\nfirst line',
    title: 'Only a title\n \n',
    pier: 'Pier\nwind',
  })
  // Without a title the whole body counts as words, and the track is named by its first line that
  // isn't blank, trimmed. With no creation date, `importNote` falls back to the date of change.
  addNote(index, 'untitled', '\n A line that names it\nsecond', { title: null, createdAt: null })
  // Empty dates are falsy like null, so `recordedAt` falls through both of them to the time of the
  // import.
  addNote(index, 'undated', 'No day\nwas told', { createdAt: '', modifiedAt: '' })
  const { imported, skipped, batchId } = importNotes(index, takes, [
    'quay',
    'gone',
    'quay',
    'title',
    'blank',
    'untitled',
    'undated',
  ])
  // Skips come in the order of the ids asked for. The second `quay` is refused because the first
  // one was added to `here` within the same step.
  expect(skipped).toEqual([
    { noteId: 'gone', reason: 'not_found' },
    { noteId: 'quay', reason: 'already_imported' },
    { noteId: 'title', reason: 'no_words' },
  ])
  // The title line, the blank lines after it and those at the end are gone, while double spaces,
  // indents and inner blank lines stay. A note with an empty title keeps its leading blank line.
  expect(imported.map((id) => getTranscript(index, id)?.text)).toEqual([
    'Low  tide\n\n  out',
    '\nfirst line',
    '\n A line that names it\nsecond',
    'was told',
  ])
  const listed = await new TakeSource(takes).listRecordings()
  expect(Object.fromEntries(listed.map(({ sourceId, title }) => [sourceId, title]))).toEqual({
    [imported[0] ?? '']: 'Quay',
    [imported[1] ?? '']: 'first line',
    [imported[2] ?? '']: 'A line that names it',
    [imported[3] ?? '']: 'No day',
  })
  const quay = listed.find(({ sourceId }) => sourceId === imported[0])
  expect(quay).toMatchObject({ recordedAt: AT, rawMetadata: { wordsOnly: true } })

  const many = Array.from({ length: 52 }, (_, n) => `n${n}`)
  for (const noteId of many) addNote(index, noteId, `Song\n${noteId}`)
  // Of 53 ids `quay` is skipped without using up the limit, 50 are imported, and the last two meet
  // the limit.
  const next = importNotes(index, takes, ['quay', ...many], { batchId, now: '2026-05-01T00:00:00.000Z' })
  expect(next.imported).toHaveLength(50)
  expect(next.skipped.map(({ reason }) => reason)).toEqual(['already_imported', 'limit', 'limit'])
  // The second step joins the first one's batch: 4 + 50 = 54 tracks. Its later `now` doesn't
  // replace the time at which the batch began.
  expect(listNoteImportBatches(index, 5)).toEqual([
    { batchId, createdAt: expect.not.stringContaining('2026-05'), count: 54, undoneAt: null, live: 54 },
  ])
})

test('an import that is killed has made all of its tracks or none, and so has its undo', async () => {
  const { folder, index, takes } = openLibrary({ quay: 'Quay\nLow tide', pier: 'Pier\nwind' })
  index.close()
  mkdirSync(takes)
  let imported: string[] = []
  /** The tracks of what a kill left, once the app has started again. */
  const afterStart = async (left: string) => {
    const index = indexIn(left)
    const here = join(left, 'takes')
    // Does what a start of the app does: shows planned notes whose rows are live, and removes the
    // other planned ones and those whose import was undone.
    finishImports(index, here)
    const tracks = await tracksIn(here)
    const live = tracks.filter((id) => getRecordingState(index, id) === 'active' && getTranscript(index, id))
    const [batch] = listNoteImportBatches(index, 5)
    index.close()
    // A track that can be seen must be active and have its words, or files and rows would have
    // come apart.
    expect(live).toEqual(tracks)
    // Where the import's rows were never stored there is no batch at all, which counts as none
    // live.
    expect(batch?.live ?? 0).toBe(tracks.length)
    return tracks.length
  }
  const importing = await leftByKills(folder, (index) => {
    imported = importNotes(index, takes, ['quay', 'pier'], { batchId: 'b' }).imported
  })
  // None of these kills leaves a track behind once the app has started again.
  expect(new Set(await Promise.all(importing.map(afterStart)))).toEqual(new Set([0]))

  // Killed right after the rows were stored.
  const [first = ''] = imported
  // The sidecar's name is the source id with its colon turned into a dash.
  const name = `${first.replace(':', '-')}.meta.json`
  // Putting the dot back makes the state between the commit and `showPlannedNote`: the row is
  // live, but the file is still hidden. `finishImports` has to show it, so one visible track
  // becomes two.
  renameSync(join(takes, name), join(takes, `.${name}`))
  expect(await tracksIn(takes)).toHaveLength(1)
  expect(await afterStart(folder)).toBe(2)

  const undoing = await leftByKills(folder, (index) => undoImport(index, takes, 'b'))
  // A killed undo leaves both tracks, and the finished one, checked next, leaves none.
  expect(new Set(await Promise.all(undoing.map(afterStart)))).toEqual(new Set([2]))
  expect(await afterStart(folder)).toBe(0)
})

test('an import that fails leaves nothing to be seen', async () => {
  const { index, takes } = openLibrary({ quay: 'Quay\nLow tide', pier: 'Pier\nwind' })
  // Lets the row of `quay` in and stops that of `pier`, so the failure comes when one track is
  // already made. The rows roll back with the transaction, but files don't, so `importNotes` has
  // to drop the planned note itself.
  index.exec(
    `CREATE TRIGGER full BEFORE INSERT ON note_imports WHEN new.note_id = 'pier'
     BEGIN SELECT RAISE(ABORT, 'disk is full'); END`,
  )
  expect(() => importNotes(index, takes, ['quay', 'pier'])).toThrow('disk is full')
  expect(await tracksIn(takes)).toEqual([])
  expect(listNoteImportBatches(index, 5)).toEqual([])
})

test('what is here already is not offered again, and what was taken back comes last', () => {
  const { index, takes } = openLibrary({ quay: 'Quay\n\nLow tide\n\nout\nfar', pier: 'Pier\nwind' })
  addNote(index, 'maybe', 'Maybe\nso', { lyricVerdict: 'maybe', lyricScore: 0.9 })
  addNote(index, 'list', 'Milk\neggs', { lyricVerdict: 'not', lyricScore: 0.95 })
  addNote(index, 'new', 'New\none', { lyricVerdict: null, lyricScore: null })
  addNote(index, 'thrown', 'Thrown\naway')
  addNote(index, 'linked', 'Linked\nwords', { lyricScore: 0.7 })
  addNote(index, 'version', 'Quay\nedited')
  setAppleNoteTriage(index, 'thrown', 'trash')
  const quay = getAppleNote(index, 'quay')
  if (quay) markAppleNoteCopy(index, 'version', quay)
  const link = { noteId: 'linked', targetKind: 'recording', targetId: 'rec:1' } as const
  addAppleNoteLink(index, link)
  const offered = (options = {}) => importCandidates(index, options).map(({ noteId }) => noteId)

  // The verdict ranks before the score: `maybe` comes last despite its 0.9 against 0.5. Left out
  // are notes judged `not` or not judged yet, one in the trash, one linked to a recording, and the
  // copy of another note.
  expect(offered()).toEqual(['pier', 'quay', 'maybe'])
  // `all` adds only the two that the verdict held back. The trashed, the linked and the copied
  // note stay out.
  expect(offered({ all: true })).toEqual(['pier', 'quay', 'maybe', 'list', 'new'])
  // Blank lines are passed over for the preview, so the second line is `out`, though an empty one
  // stands before it.
  expect(importCandidates(index)[1]).toMatchObject({ firstLine: 'Low tide', secondLine: 'out', ticked: true })
  removeAppleNoteLink(index, link)
  setAppleNoteLyricOverride(index, 'list', 'lyrics')
  // The user's override outweighs the verdict `not`. Among lyrics the higher score leads: 0.95,
  // 0.7, then 0.5 twice.
  expect(offered()).toEqual(['list', 'linked', 'pier', 'quay', 'maybe'])

  const { batchId, imported } = importNotes(index, takes, ['linked', 'pier'])
  // The links between notes and tracks are found anew when words are stored.
  for (const [at, noteId] of ['linked', 'pier'].entries()) {
    addAppleNoteLink(index, { noteId, targetKind: 'recording', targetId: imported[at] ?? '' })
  }
  expect(offered()).toEqual(['list', 'quay', 'maybe'])
  undoImport(index, takes, batchId)
  // The links added above point to tracks that were taken back, so they no longer hold the notes
  // off the list. Both now stand behind even `maybe`.
  expect(offered()).toEqual(['list', 'quay', 'maybe', 'linked', 'pier'])
  expect(importCandidates(index).at(-1)).toMatchObject({ ticked: false, removedBefore: true })
  const [pier = ''] = importNotes(index, takes, ['pier']).imported
  expect(offered()).not.toContain('pier')
  // Deleting the track itself, without an undo, frees its note just the same, for the offer and
  // for `importNotes`.
  setRecordingState(index, pier, 'deleted')
  expect(offered()).toContain('pier')
  expect(importNotes(index, takes, ['pier']).imported).toHaveLength(1)
})

test('the note of a track that was recorded on is offered again once the recording is deleted', () => {
  const { index, takes } = openLibrary({ quay: 'Quay\nLow tide' })
  const { batchId, imported } = importNotes(index, takes, ['quay'])
  const format = { parentSourceId: null, recordedAt: AT, inputName: null, sampleRate: 48_000, channels: 1 }
  // `fromNote` names the words-only track that was recorded on. `adoptNotes` then answers that
  // track's id, and from there on the recording stands for the note.
  writeTakeSidecar(takes, 'rec:1', { ...format, durationSeconds: 3, fromNote: imported[0] ?? '' })
  writeFileSync(join(takes, 'rec-1.m4a'), 'audio')
  expect(adoptNotes(index, takes)).toEqual(imported)
  expect(importCandidates(index, { all: true })).toEqual([])
  expect(batchChanges(index, takes, batchId)).toMatchObject({ changed: [{ changes: ['recorded on'] }] })
  // With the recording deleted nothing holds the note's words any more, so it may be imported a
  // second time.
  setRecordingState(index, 'rec:1', 'deleted')
  expect(importCandidates(index)).toMatchObject([{ noteId: 'quay', removedBefore: true }])
  expect(importNotes(index, takes, ['quay']).imported).toHaveLength(1)
})

test('what an import brings after it was taken back in its midst can be taken back, too', () => {
  const { index, takes } = openLibrary({ quay: 'Quay\nLow tide', pier: 'Pier\nwind' })
  const { batchId } = importNotes(index, takes, ['quay'])
  // One that brings nothing takes no other's place.
  importNotes(index, takes, ['quay'])
  expect(listNoteImportBatches(index, 1)).toMatchObject([{ batchId }])
  undoImport(index, takes, batchId)
  // A step that brings nothing leaves the batch undone, while the next one, which brings a track,
  // opens it again.
  importNotes(index, takes, ['gone'], { batchId })
  expect(listNoteImportBatches(index, 5)).toMatchObject([{ undoneAt: expect.any(String), live: 0 }])
  const { imported } = importNotes(index, takes, ['pier'], { batchId })
  expect(listNoteImportBatches(index, 5)).toMatchObject([{ undoneAt: null, live: 1 }])
  // Only the track of the later step is removed, as `quay` went with the first undo.
  expect(undoImport(index, takes, batchId).removed).toEqual(imported)
})

test('an undo settles its import, though the user keeps everything', () => {
  const { index, takes } = openLibrary({ quay: 'Quay\nLow tide' })
  const { batchId, imported } = importNotes(index, takes, ['quay'])
  updateUserTranscript(index, imported[0] ?? '', [{ t: 0, text: 'High tide' }])
  // Changed words keep the track unless `removeChanged` is given. The batch still counts as undone
  // with nothing live, even though the track remains.
  expect(undoImport(index, takes, batchId)).toEqual({ removed: [], kept: imported })
  expect(listNoteImportBatches(index, 5)).toMatchObject([{ undoneAt: expect.any(String), live: 0 }])
})

test('a track that is being recorded on stays, one that the user deleted is no loss', () => {
  const { index, takes } = openLibrary({ quay: 'Quay\nLow tide', pier: 'Pier\nwind', bell: 'Bell\nding' })
  const { batchId, imported } = importNotes(index, takes, ['quay', 'pier', 'bell'])
  const [quay = '', pier = '', bell = ''] = imported
  const format = { parentSourceId: null, recordedAt: AT, inputName: null, sampleRate: 48_000, channels: 1 }
  // A duration of null marks a take that is still being recorded.
  const recordOn = (sourceId: string, fromNote: string) =>
    writeTakeSidecar(takes, sourceId, { ...format, durationSeconds: null, fromNote })
  recordOn('rec:1', quay)
  recordOn('rec:2', pier)
  setRecordingState(index, 'rec:2', 'deleted')
  setRecordingState(index, bell, 'deleted')
  // `pier` counts as unchanged because its recording was deleted, and `bell` because the user had
  // already deleted it.
  expect(batchChanges(index, takes, batchId)).toEqual({
    unchanged: [pier, bell],
    changed: [{ sourceId: quay, noteId: 'quay', title: 'Quay', changes: ['recorded on'] }],
  })
  // Even `removeChanged` doesn't take the words from under a running recording.
  expect(undoImport(index, takes, batchId, { removeChanged: true })).toEqual({
    removed: [pier, bell],
    kept: [quay],
  })
  expect(undoImport(index, takes, batchId)).toEqual({ removed: [], kept: [] })
})

test('a track stays whose words stand in Notes no longer', () => {
  const { index, takes } = openLibrary({ quay: 'Quay\nLow tide', pier: 'Pier\nwind', bell: 'Bell\nding' })
  const { batchId, imported } = importNotes(index, takes, ['quay', 'pier', 'bell'])
  const [quay = '', pier = '', bell = ''] = imported
  deleteAppleNotes(index, ['quay'])
  addNote(index, 'pier', 'Pier\nmilk and eggs')
  // Only the date and a blank line after the title differ. The words are still `ding`, so this is
  // no change.
  addNote(index, 'bell', 'Bell\n\nding', { modifiedAt: '2026-05-01T00:00:00.000Z' })
  expect(batchChanges(index, takes, batchId)).toEqual({
    unchanged: [bell],
    changed: [
      { sourceId: quay, noteId: 'quay', title: 'Quay', changes: ['no longer in Notes'] },
      { sourceId: pier, noteId: 'pier', title: 'Pier', changes: ['changed in Notes'] },
    ],
  })
  expect(undoImport(index, takes, batchId)).toEqual({ removed: [bell], kept: [quay, pier] })
})

test('an undo waits for a takes folder that is away for a moment', () => {
  const { folder, index, takes } = openLibrary({ quay: 'Quay\nLow tide' })
  const { batchId, imported } = importNotes(index, takes, ['quay'])
  renameSync(takes, join(folder, 'elsewhere'))
  // Without the folder nobody can tell which tracks were recorded on, so both calls throw instead
  // of taking that for none.
  expect(() => batchChanges(index, takes, batchId)).toThrow('can’t be read')
  expect(() => undoImport(index, takes, batchId)).toThrow('can’t be read')
  renameSync(join(folder, 'elsewhere'), takes)
  // The failed undo settled nothing, so a second try still removes the track.
  expect(undoImport(index, takes, batchId).removed).toEqual(imported)
})
