/*
 * Runs editAppleNote against a test index and reads the result back through the note and
 * formatting stores. The first edit of a mirrored note makes a second row, the working version,
 * and later edits must land on that row whichever of the two ids they name. The tests then follow
 * what depends on the words: the title line, the triage, the styles and chords, and the rollback
 * when a write fails.
 */
import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import type { WritableIndex } from '../database/access.ts'
import { getAppleNote, listAppleNotes, setAppleNoteTriage, upsertAppleNote } from '../database/appleNotes.ts'
import type { AppleNoteEdit } from './editedNote.ts'
import { readAllNoteChords, readAllNoteMarks, readNoteChords, readNoteMarks } from './formattingStore.ts'
import { AppleNoteNotFoundError, editAppleNote } from './workingVersions.ts'

const VERSE = 'Capo 2\nI left the light on\nin case you came'

function mirrored(index: WritableIndex, noteId = 'x-coredata://1', bodyText = VERSE) {
  upsertAppleNote(index, {
    noteId,
    title: bodyText.split('\n')[0] ?? '',
    bodyText,
    folder: 'iCloud / Songs',
    createdAt: '2020-01-01T00:00:00.000Z',
    modifiedAt: '2021-01-01T00:00:00.000Z',
    syncedAt: '2026-01-01T00:00:00.000Z',
    lyricVerdict: 'maybe',
  })
  return getAppleNote(index, noteId)
}

test("the first edit makes a working version, later ones change it, and the user's own note stays", () => {
  const index = openTestIndex()
  const own = mirrored(index)
  setAppleNoteTriage(index, 'x-coredata://1', 'keep')
  // derivedFromNoteId is null on the user's own note, so its title doesn't count as the app's.
  // 'Capo 2' therefore stays as a line of the song, and 'Porch light' goes above it.
  const first = editAppleNote(index, 'x-coredata://1', { title: 'Porch light' })
  expect(first).toMatchObject({
    noteId: expect.stringMatching(/^pellucrane:[0-9a-f-]{36}$/),
    title: 'Porch light',
    bodyText: `Porch light\n${VERSE}`,
    folder: 'PelluCrane',
    createdAt: '2020-01-01T00:00:00.000Z',
    derivedFromNoteId: 'x-coredata://1',
    lyricOverride: 'lyrics',
    triage: 'keep',
    titleUserEdited: true,
  })
  // findVersions gets from the user's note to its version here, and from the version to the note
  // on the next line.
  const byOwnId = editAppleNote(index, 'x-coredata://1', { title: 'Salt' }, { source: 'machine' })
  const byVersionId = editAppleNote(index, first.noteId, { title: 'Harbour' })
  expect([byOwnId.noteId, byVersionId.noteId]).toEqual([first.noteId, first.noteId])
  expect(byOwnId).toMatchObject({ machineTitle: 'Salt', titleUserEdited: false })
  expect(byVersionId.bodyText).toBe(`Harbour\n${VERSE}`)
  expect(listAppleNotes(index)).toHaveLength(2)
  expect(getAppleNote(index, 'x-coredata://1')).toEqual({ ...own, triage: 'keep' })
})

// The third column is what must stand below the next title. With 'Tide' deleted from the text,
// 'Capo 2' is on top but is a line of the song, so it stays. With 'Ebb' typed in the place of
// 'Tide', 'Ebb' is the title, so it goes.
test.each<[string, AppleNoteEdit[], string]>([
  ['one that the user edited', [{ bodyText: 'Capo 3\nla\nlo' }], 'Capo 3\nla\nlo'],
  ['one that reads like a title', [{ title: 'CAPO 2' }], 'CAPO 2\nla\nlo'],
  [
    'one that came up when the title went',
    [{ title: 'Tide' }, { bodyText: 'Capo 2\nlala\nlo' }],
    'Capo 2\nlala\nlo',
  ],
  ['one that was written above the title', [{ title: 'Tide' }, { bodyText: 'Oh\nTide\nla' }], 'Oh\nTide\nla'],
  [
    'one that was written after all others went',
    [{ title: 'Tide' }, { bodyText: '' }, { bodyText: 'Oh' }],
    'Oh',
  ],
  [
    'though a title that was typed in the text goes',
    [{ title: 'Tide' }, { bodyText: 'Ebb\nCapo 2\nla\nlo' }],
    'Capo 2\nla\nlo',
  ],
])('no new title takes away a line of the song: %s', (_line, edits, song) => {
  const index = openTestIndex()
  mirrored(index, 'own', 'Capo 2\nla\nlo')
  for (const edit of edits) editAppleNote(index, 'own', edit)
  const byMachine = editAppleNote(index, 'own', { title: 'Sea' }, { source: 'machine' })
  expect(byMachine.bodyText).toBe(`Sea\n${song}`)
  expect(editAppleNote(index, 'own', { title: 'Harbour' }).bodyText).toBe(`Harbour\n${song}`)
})

test('a version in the Trash comes back with its next edit, sorted as the note is', () => {
  const index = openTestIndex()
  mirrored(index)
  const { noteId } = editAppleNote(index, 'x-coredata://1', { bodyText: 'la' })
  // Where the user's note is in the Trash too, the version gets null: taking over 'trash' would
  // put it straight back.
  for (const [own, version] of [
    ['hold', 'hold'],
    ['trash', null],
  ] as const) {
    // An existing version gets a new triage only if it's in the Trash, and the first round leaves
    // it at 'hold', so it's thrown away again.
    setAppleNoteTriage(index, noteId, 'trash')
    setAppleNoteTriage(index, 'x-coredata://1', own)
    expect(editAppleNote(index, 'x-coredata://1', { bodyText: 'lo' })).toMatchObject({
      noteId,
      triage: version,
    })
  }
})

test('styles and chords lie beside the words, until an edit leaves none', () => {
  const index = openTestIndex()
  mirrored(index)
  expect([readNoteMarks(index, 'x'), readAllNoteChords(index).size]).toEqual([null, 0])
  const marks = [[{ start: 0, end: 2, style: 'bold' as const }], null]
  const { noteId } = editAppleNote(index, 'x-coredata://1', {
    bodyText: 'la\nlo',
    bodyMarks: marks,
    bodyChords: [null, 'Am'],
  })
  expect(readNoteMarks(index, noteId)).toEqual(marks)
  expect(readAllNoteMarks(index)).toEqual(new Map([[noteId, marks]]))
  expect(readNoteChords(index, noteId)).toEqual({ lines: [null, 'Am'], marks: null })

  // Damaged entries drop out one by one: 5 is no list, so that line reads as null, and the null
  // beside the bold span is left out.
  index.exec(`UPDATE apple_note_marks SET marks = '[5,[null,{"start":0,"end":2,"style":"bold"}]]'`)
  expect(readNoteMarks(index, noteId)).toEqual([null, marks[0]])
  // What can't be used as a whole reads as null and doesn't throw: '{' isn't JSON, and lines is a
  // string here, not a list.
  index.exec(
    `UPDATE apple_note_marks SET marks = '{'; UPDATE apple_note_chords SET chords = '{"lines":"Am"}'`,
  )
  expect([readNoteMarks(index, noteId), readNoteChords(index, noteId)]).toEqual([null, null])
  editAppleNote(index, noteId, { bodyText: 'la' })
  expect(index.prepare('SELECT count(*) FROM apple_note_marks').pluck().get()).toBe(0)
})

test('an edit that fails half way leaves nothing that could be taken for a note', () => {
  const index = openTestIndex()
  mirrored(index)
  // The new row and its marks are written before markAppleNoteCopy, where this trigger strikes.
  // ABORT undoes just the statement that it stops, so the transaction around the edit has to take
  // back the earlier ones.
  index.exec(`CREATE TRIGGER full BEFORE UPDATE OF derived_from_note_id ON apple_notes
    BEGIN SELECT RAISE(ABORT, 'The disk is full'); END`)
  const bodyMarks = [[{ start: 0, end: 2, style: 'bold' }]]
  expect(() => editAppleNote(index, 'x-coredata://1', { bodyText: 'la', bodyMarks })).toThrow(
    'The disk is full',
  )
  expect(listAppleNotes(index)).toHaveLength(1)
  expect(readAllNoteMarks(index).size).toBe(0)
  expect(() => editAppleNote(index, 'gone', { title: 'la' })).toThrow(AppleNoteNotFoundError)
})
