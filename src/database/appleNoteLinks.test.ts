/*
 * Checks, on a test index, how links between Apple notes and recordings behave when suggestions
 * are renewed, when the user links or unlinks, and when a note's standing changes. The tests look
 * from two sides: `links` reads the stored rows, dismissed ones included, while the list functions
 * give only what is shown. A row can therefore be in the table and yet rightly be missing from a
 * list.
 */
import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import type { WritableIndex } from './access.ts'
import {
  addAppleNoteLink,
  linkedAppleNoteTextByRecording,
  listAppleNoteLinksByNote,
  listAppleNoteLinksForTarget,
  removeAppleNoteLink,
  replaceAutoRecordingLinks,
} from './appleNoteLinks.ts'
import {
  deleteAppleNotes,
  getAppleNote,
  setAppleNoteLyricModelVerdict,
  setAppleNoteTriage,
  upsertAppleNote,
} from './appleNotes.ts'
import { markAppleNoteCopy } from './appleNoteVersions.ts'

/** An index with lyric notes, each newer than the one before. */
function indexWithNotes(...noteIds: string[]) {
  const index = openTestIndex()
  // The first note has no title, which the test of the linked text relies on. The date has room
  // for nine notes.
  noteIds.forEach((noteId, n) => {
    upsertAppleNote(index, {
      noteId,
      title: n ? noteId : null,
      bodyText: `words of ${noteId}`,
      folder: 'iCloud / Songs',
      createdAt: null,
      modifiedAt: `2026-01-0${n + 1}T00:00:00.000Z`,
      syncedAt: '2026-02-01T00:00:00.000Z',
      lyricVerdict: 'maybe',
    })
  })
  return index
}

const pair = (noteId: string, targetId: string) => ({ noteId, targetKind: 'recording' as const, targetId })
const suggestion = (noteId: string, recordingId: string, score = 0.5) => ({ noteId, recordingId, score })
/**
 * Gives rows such as `a>r1 user`. The target's kind isn't in it.
 */
const links = (index: WritableIndex) =>
  index
    .prepare("SELECT note_id || '>' || target_id || ' ' || origin FROM apple_note_links ORDER BY 1")
    .pluck()
    .all()

test('no new suggestion touches what the user linked or unlinked', () => {
  const index = indexWithNotes('a')
  const found = [suggestion('a', 'r1'), suggestion('a', 'r2'), suggestion('a', 'r3')]
  replaceAutoRecordingLinks(index, {}, found)
  addAppleNoteLink(index, pair('a', 'r1'))
  removeAppleNoteLink(index, pair('a', 'r2'))
  // Dismissing only updates an existing row, so a pair that was never linked leaves no trace.
  removeAppleNoteLink(index, pair('a', 'never linked'))
  // Only r3 is still `auto` and gets deleted; r1 and r2 then meet their existing rows and are left
  // as they are.
  replaceAutoRecordingLinks(index, {}, found)
  expect(links(index)).toEqual(['a>r1 user', 'a>r2 dismissed', 'a>r3 auto'])
  // The dismissed r2 is stored but not listed, and r1 lost its score of 0.5 when the user took it
  // over.
  expect(listAppleNoteLinksByNote(index, ['a']).get('a')).toEqual([
    { ...pair('a', 'r1'), score: null, origin: 'user' },
    { ...pair('a', 'r3'), score: 0.5, origin: 'auto' },
  ])

  addAppleNoteLink(index, pair('a', 'r2'))
  replaceAutoRecordingLinks(index, {}, [])
  expect(links(index)).toEqual(['a>r1 user', 'a>r2 user'])
  removeAppleNoteLink(index, pair('a', 'r1'))
  deleteAppleNotes(index, ['a'])
  expect(links(index)).toEqual([])
})

// With both lists given, `noteIds` alone decides, so `a>r2` goes as well. An empty `noteIds` is
// still a scope and removes nothing, whereas no scope at all removes every suggestion.
test.each([
  { scope: { noteIds: ['a'] }, left: ['b>r1 auto', 'b>r2 auto'] },
  { scope: { recordingIds: ['r1'] }, left: ['a>r2 auto', 'b>r2 auto'] },
  { scope: { noteIds: ['a'], recordingIds: ['r1'] }, left: ['b>r1 auto', 'b>r2 auto'] },
  { scope: { noteIds: [] }, left: ['a>r1 auto', 'a>r2 auto', 'b>r1 auto', 'b>r2 auto'] },
  { scope: {}, left: [] },
])('a search within $scope replaces only its own suggestions', ({ scope, left }) => {
  const index = indexWithNotes('a', 'b')
  const all = ['a', 'b'].flatMap((note) => [suggestion(note, 'r1'), suggestion(note, 'r2')])
  replaceAutoRecordingLinks(index, {}, all)
  replaceAutoRecordingLinks(index, scope, [])
  expect(links(index)).toEqual(left)
})

test('a suggestion shows while its note would be suggested today, the user’s link always', () => {
  const index = indexWithNotes('a', 'b', 'pellucrane:1')
  replaceAutoRecordingLinks(index, {}, [suggestion('a', 'r')])
  addAppleNoteLink(index, pair('b', 'r'))
  const shown = () => listAppleNoteLinksForTarget(index, 'recording', 'r').map((link) => link.noteId)

  // The model's verdict isn't among what the filter reads, so the suggestion stays; b comes first
  // as the user's link.
  setAppleNoteLyricModelVerdict(index, 'a', 'not', 'abc')
  expect(shown()).toEqual(['b', 'a'])
  for (const note of ['a', 'b']) setAppleNoteTriage(index, note, 'trash')
  expect(shown()).toEqual(['b'])
  for (const note of ['a', 'b']) setAppleNoteTriage(index, note, null)
  const original = getAppleNote(index, 'a')
  // A working version takes its original's place and hides the suggestion, until that version is
  // itself put in the trash.
  if (original) markAppleNoteCopy(index, 'pellucrane:1', original)
  expect(shown()).toEqual(['b'])
  setAppleNoteTriage(index, 'pellucrane:1', 'trash')
  expect(shown()).toEqual(['b', 'a'])
})

test('links to a recording go by match, then by the newer note, and lend it their text', () => {
  const index = indexWithNotes('a', 'b', 'c', 'd')
  replaceAutoRecordingLinks(index, {}, [
    suggestion('a', 'r', 0.4),
    suggestion('b', 'r', 0.4),
    suggestion('c', 'r', 0.9),
    suggestion('a', 'alone'),
  ])
  // Shares the id `r` but is a group, so neither the list nor the text of the recording may
  // include note d.
  addAppleNoteLink(index, { noteId: 'd', targetKind: 'group', targetId: 'r' })
  const order = listAppleNoteLinksForTarget(index, 'recording', 'r').map((link) => link.noteId)
  // a and b tie at 0.4, and b was modified a day later.
  expect(order).toEqual(['c', 'b', 'a'])

  const text = linkedAppleNoteTextByRecording(index)
  expect([...text.keys()].sort()).toEqual(['alone', 'r'])
  expect(text.get('alone')).toBe('\nwords of a')
  // Sorted because the query sets no order for the joined notes. The empty entry is the missing
  // title of a.
  expect(text.get('r')?.split('\n').sort()).toEqual(['', 'b', 'c', 'words of a', 'words of b', 'words of c'])
})
