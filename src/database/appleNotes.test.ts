import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import type { WritableIndex } from './access.ts'
import { addAppleNoteLink, listAppleNoteLinksByNote } from './appleNoteLinks.ts'
import {
  type AppleNoteFilter,
  deleteAppleNotes,
  getAppleNote,
  getAppleNoteSyncState,
  listAppleNoteLyricOverrides,
  listAppleNotes,
  listAppleNotesByIds,
  listAppleNotesForLyricJudge,
  setAppleNoteLyricModelVerdict,
  setAppleNoteLyricOverride,
  setAppleNoteTriage,
  upsertAppleNote,
} from './appleNotes.ts'
import { markAppleNoteCopy } from './appleNoteVersions.ts'
import { effectiveLyricVerdict } from './lyricVerdict.ts'

type Note = Parameters<typeof upsertAppleNote>[1]

const store = (index: WritableIndex, noteId: string, note: Partial<Note> = {}) =>
  upsertAppleNote(index, {
    noteId,
    title: noteId,
    bodyText: `${noteId}\nla la`,
    folder: 'iCloud / Songs',
    createdAt: null,
    modifiedAt: '2026-01-01T00:00:00.000Z',
    syncedAt: '2026-01-02T00:00:00.000Z',
    ...note,
  })

const listed = (index: WritableIndex, filter?: AppleNoteFilter) =>
  listAppleNotes(index, filter).map((note) => note.noteId)

test("a sync changes what Notes says, and nothing of the user's or the model's word", () => {
  const index = openTestIndex()
  store(index, 'n', { lyricVerdict: 'maybe', lyricScore: 0.4 })
  setAppleNoteLyricOverride(index, 'n', 'not')
  setAppleNoteTriage(index, 'n', 'hold')
  setAppleNoteLyricModelVerdict(index, 'n', 'poem', 'abc')
  addAppleNoteLink(index, { noteId: 'n', targetKind: 'recording', targetId: 'r' })

  store(index, 'n', { title: 'New', bodyText: 'New\nwords', lyricVerdict: 'lyrics', lyricScore: 0.9 })

  const note = getAppleNote(index, 'n')
  expect(note).toEqual({
    noteId: 'n',
    title: 'New',
    bodyText: 'New\nwords',
    folder: 'iCloud / Songs',
    createdAt: null,
    modifiedAt: '2026-01-01T00:00:00.000Z',
    syncedAt: '2026-01-02T00:00:00.000Z',
    lyricVerdict: 'lyrics',
    lyricScore: 0.9,
    lyricOverride: 'not',
    triage: 'hold',
    lyricModelVerdict: 'poem',
    lyricModelHash: 'abc',
    derivedFromNoteId: null,
    machineTitle: null,
    titleUserEdited: false,
  })
  expect(note && effectiveLyricVerdict(note)).toBe('not')
  expect(listAppleNoteLinksByNote(index, ['n']).get('n')).toHaveLength(1)
})

test.each([
  ['lyrics', 'not', null, 'lyrics'],
  ['not', 'maybe', 'lyrics', 'not'],
  [null, 'maybe', 'lyrics', 'lyrics'],
  [null, 'maybe', 'poem', 'lyrics'],
  [null, 'maybe', 'not', 'not'],
  [null, 'maybe', null, 'maybe'],
  [null, 'lyrics', 'not', 'lyrics'],
  [null, 'not', 'lyrics', 'not'],
  [null, null, 'lyrics', null],
] as const)('user %s, detector %s, model %s: the note counts as %s', (override, detector, model, verdict) => {
  const index = openTestIndex()
  store(index, 'n', { lyricVerdict: detector })
  setAppleNoteLyricOverride(index, 'n', override)
  if (model) setAppleNoteLyricModelVerdict(index, 'n', model, 'abc')
  const note = getAppleNote(index, 'n')
  expect(note && effectiveLyricVerdict(note)).toBe(verdict)
  expect(listed(index, { lyrics: true })).toEqual(verdict === 'lyrics' || verdict === 'maybe' ? ['n'] : [])
})

test('the list takes any mix of filters, latest modified first', () => {
  const index = openTestIndex()
  store(index, 'undated', { modifiedAt: null })
  store(index, 'b', { modifiedAt: '2026-01-03T00:00:00.000Z', folder: 'iCloud / Summer' })
  store(index, 'a', { modifiedAt: '2026-01-03T00:00:00.000Z', title: 'À L’ÉTÉ' })
  store(index, 'trashed', { modifiedAt: '2026-01-05T00:00:00.000Z', title: null, bodyText: 'Nuits d’Été' })
  setAppleNoteTriage(index, 'trashed', 'trash')

  expect(listed(index)).toEqual(['trashed', 'b', 'a', 'undated'])
  expect(listed(index, { excludeTrashed: true })).toEqual(['b', 'a', 'undated'])
  expect(listed(index, { folder: 'iCloud / Summer' })).toEqual(['b'])
  expect(listed(index, { search: ' Été ' })).toEqual(['trashed', 'a'])
  expect(listed(index, { search: 'été', excludeTrashed: true })).toEqual(['a'])
  for (const search of ["x' OR TRUE --", '%']) expect(listed(index, { search })).toEqual([])
  expect(listed(index, { search: '  ' })).toHaveLength(4)
})

test('a note is listed as its working version until that is trashed', () => {
  const index = openTestIndex()
  store(index, 'original', { lyricVerdict: 'lyrics' })
  store(index, 'pellucrane:1')
  const original = getAppleNote(index, 'original')
  if (original) markAppleNoteCopy(index, 'pellucrane:1', original)
  expect(listed(index, { hideSuperseded: true })).toEqual(['pellucrane:1'])
  setAppleNoteTriage(index, 'pellucrane:1', 'trash')
  expect(listed(index, { hideSuperseded: true, excludeTrashed: true })).toEqual(['original'])
})

test('the model is asked about unsure notes, with the latest 200 verdicts of the user as examples', () => {
  const index = openTestIndex()
  store(index, 'unsure', { lyricVerdict: 'maybe' })
  store(index, 'sure', { lyricVerdict: 'lyrics' })
  for (let n = 100; n < 350; n++) {
    store(index, `n${n}`, { lyricVerdict: 'maybe', modifiedAt: `2026-01-01T00:00:00.${n}Z` })
    setAppleNoteLyricOverride(index, `n${n}`, 'not')
  }
  expect(listAppleNotesForLyricJudge(index).map((note) => note.noteId)).toEqual(['unsure'])
  const examples = listAppleNoteLyricOverrides(index)
  expect(examples).toHaveLength(200)
  expect(examples[0]).toEqual({ noteId: 'n349', bodyText: 'n349\nla la', verdict: 'not' })
  expect(examples.at(-1)?.noteId).toBe('n150')
})

test('notes go by the thousand, and only those that are there are counted', () => {
  const index = openTestIndex()
  const ids = Array.from({ length: 1000 }, (_, n) => `n${n}`)
  for (const id of ids.slice(0, 950)) store(index, id)
  expect(listAppleNotesByIds(index, ids).size).toBe(950)
  expect(deleteAppleNotes(index, ids.slice(1))).toBe(949)
  expect(getAppleNoteSyncState(index)).toEqual(
    new Map([['n0', { folder: 'iCloud / Songs', modifiedAt: '2026-01-01T00:00:00.000Z' }]]),
  )
  expect(setAppleNoteTriage(index, 'n1', 'keep')).toBe(false)
  expect(setAppleNoteLyricOverride(index, 'n1', 'not')).toBe(false)
})
