/*
 * Sends archive, trash and delete actions through libraryReducer and checks what becomes of the
 * list, the selection, the open recording and playback. The tests share one fixed list, and open()
 * builds a library around it with a chosen recording open. Questions are tested in two steps: a
 * REQUEST action puts a confirmation in the state, and CONFIRM carries it out.
 */
import { expect, test } from 'vitest'
import { changedBy, library } from '../../testing/library.ts'
import { recording, take } from '../../testing/recordings.ts'
import { libraryReducer } from '../libraryReducer.ts'
import type { LibraryState } from '../libraryState.ts'

/**
 * The day goes behind a fixed zero, so it has to be a single digit.
 */
const at = (day: number) => ({ recordedAt: `2026-03-0${day}T12:00:00.000Z` })
/** Shown as C, B, A. */
const songs = [recording('A', at(1)), recording('B', at(2)), recording('C', at(3)), take(2, 'B', at(4))]
/**
 * What is given in known is spread last and wins over the defaults.
 */
const open = (activeRecordingId: string | null, known: Partial<LibraryState> = {}) =>
  library(songs, { activeRecordingId, ...known })

// Columns are the case, the open recording, the archived ids and what is open afterwards. With
// rows C, B, A, archiving C and B while C is open searches down from C and finds A; archiving A
// finds nothing below and turns back up to B. The take has no row of its own and counts from B's.
test.each<[string, string, string[], string | null]>([
  ['the next row opens', 'C', ['C'], 'B'],
  ['the next that stays opens', 'C', ['C', 'B'], 'A'],
  ['after the last row the one above opens', 'A', ['A'], 'B'],
  ['an open take gives way to its original', 'take:B2', ['take:B2'], 'B'],
  ['unless that goes too', 'take:B2', ['B', 'take:B2'], 'A'],
  ['another recording stays open', 'A', ['C'], 'A'],
  ['nothing is left to open', 'A', ['A', 'B', 'C', 'take:B2'], null],
])('after archiving, %s', (_, before, ids, after) => {
  const next = libraryReducer(open(before), { type: 'ARCHIVE', ids })
  expect(next.activeRecordingId).toBe(after)
  // The expected ids are in the order of the list, since archiving flags recordings where they
  // stand.
  expect(next.recordings.filter(({ trashed }) => trashed).map(({ id }) => id)).toEqual(
    songs.map(({ id }) => id).filter((id) => ids.includes(id)),
  )
})

test('archiving one recording leaves the others chosen; archiving more ends the choice', () => {
  const state = open(null, { selectedIds: ['A', 'B', 'C'] })
  expect(changedBy(state, { type: 'ARCHIVE', ids: ['B'] })).toEqual({
    B: { trashed: true },
    selectedIds: ['A', 'C'],
  })
  // C loses its tick too, though it wasn't archived.
  expect(changedBy(state, { type: 'ARCHIVE', ids: ['A', 'B'] })).toMatchObject({ selectedIds: [] })
})

test('a recording that plays goes quiet when it is archived, another one plays on', () => {
  const playback = { recordingId: 'C', playing: true, positionSeconds: 3, speed: 1 }
  const after = (id: string) =>
    libraryReducer(open('C', { playback }), { type: 'ARCHIVE', ids: [id] }).playback.playing
  expect([after('C'), after('A')]).toEqual([false, true])
})

test('the question names the recording, and only a yes archives it', () => {
  const anchor = { x: 4, bottom: 9 }
  const asked = libraryReducer(open('C'), { type: 'REQUEST_TRASH', ids: ['C'], anchor })
  // Asking changes nothing but the confirmation; no recording is trashed yet.
  expect(asked).toEqual({
    ...open('C'),
    confirmation: { kind: 'trash_one', id: 'C', title: 'Night drive', anchor },
  })
  expect(libraryReducer(asked, { type: 'CANCEL_CONFIRM' })).toEqual(open('C'))
  expect(changedBy(asked, { type: 'CONFIRM' })).toEqual({
    C: { trashed: true },
    confirmation: null,
    activeRecordingId: 'B',
  })
})

test('a take whose file went to the Trash leaves the list, stops, and its original opens', () => {
  const playback = { recordingId: 'take:B2', playing: true, positionSeconds: 3, speed: 1 }
  const state = open('take:B2', { playback, selectedIds: ['take:B2', 'A'] })
  const asked = libraryReducer(state, { type: 'REQUEST_TRASH_FILE', id: 'take:B2' })
  const gone = libraryReducer(asked, { type: 'CONFIRM' })
  expect(gone).toMatchObject({
    removedIds: ['take:B2'],
    selectedIds: ['A'],
    activeRecordingId: 'B',
    playback: { recordingId: null, playing: false },
    confirmation: null,
  })
  // The take is last in songs, so the first three are what remains.
  expect(gone.recordings).toEqual(songs.slice(0, 3))
})

test('what is deleted for good leaves the list', () => {
  const state = open('C', { selectedIds: ['A', 'C'], removedIds: ['old'] })
  const asked = libraryReducer(state, { type: 'REQUEST_DELETE_PERMANENT', ids: ['C', 'take:B2'] })
  const gone = libraryReducer(asked, { type: 'CONFIRM' })
  // A is unticked though it stays, and the ids removed earlier are kept in front of the new ones.
  expect(gone).toMatchObject({
    removedIds: ['old', 'C', 'take:B2'],
    selectedIds: [],
    activeRecordingId: 'B',
    confirmation: null,
  })
  expect(gone.recordings).toEqual(songs.slice(0, 2))
})
