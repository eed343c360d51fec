/*
 * Checks how a working version of an Apple note relates to its original: what it takes over when
 * markAppleNoteCopy ties the two, which version is picked for editing, and how machine and user
 * titles are kept apart. Each version is first stored as a note of its own and only then marked as
 * a copy, so there is a moment when it doesn't yet know its original.
 */
import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import type { WritableIndex } from './access.ts'
import {
  getAppleNote,
  getAppleNoteSyncState,
  setAppleNoteLyricOverride,
  setAppleNoteTriage,
  upsertAppleNote,
} from './appleNotes.ts'
import { getAppleNoteCopy, markAppleNoteCopy, recordAppleNoteTitle } from './appleNoteVersions.ts'

const store = (
  index: WritableIndex,
  noteId: string,
  modifiedAt: string,
  lyricVerdict?: 'lyrics' | 'maybe' | 'not',
) =>
  upsertAppleNote(index, {
    noteId,
    title: noteId,
    bodyText: noteId,
    folder: 'PelluCrane',
    createdAt: null,
    modifiedAt,
    syncedAt: modifiedAt,
    lyricVerdict: lyricVerdict ?? null,
  })

// An undecided `maybe` becomes a firm `lyrics` on the copy, while a detector's `not` sets no
// override and the user's own override is passed on. Triage is carried over too, except `trash`,
// which would hide the new version from the start.
test.each([
  { detector: 'maybe', override: null, triage: 'trash', copy: { lyricOverride: 'lyrics', triage: null } },
  { detector: 'lyrics', override: 'not', triage: 'keep', copy: { lyricOverride: 'not', triage: 'keep' } },
  { detector: 'not', override: null, triage: 'hold', copy: { lyricOverride: null, triage: 'hold' } },
] as const)('a working version of $detector, $override, $triage starts as $copy', (original) => {
  const index = openTestIndex()
  store(index, 'original', '2026-01-01', original.detector)
  setAppleNoteLyricOverride(index, 'original', original.override)
  setAppleNoteTriage(index, 'original', original.triage)
  store(index, 'pellucrane:1', '2026-01-02')
  const note = getAppleNote(index, 'original')
  if (note) markAppleNoteCopy(index, 'pellucrane:1', note)

  expect(getAppleNote(index, 'pellucrane:1')).toMatchObject({
    derivedFromNoteId: 'original',
    ...original.copy,
  })
  // `note` was read before the marking, so this shows that the original itself isn't changed.
  expect(getAppleNote(index, 'original')).toEqual(note)
})

test('the newest working version of a note is the one to edit', () => {
  const index = openTestIndex()
  store(index, 'original', '2026-01-01')
  const note = getAppleNote(index, 'original')
  expect(getAppleNoteCopy(index, 'original')).toBeNull()
  // The newer one is stored first, so that picking the last one stored would fail the test.
  for (const [id, modifiedAt] of [
    ['pellucrane:new', '2026-01-03'],
    ['pellucrane:old', '2026-01-02'],
  ] as const) {
    store(index, id, modifiedAt)
    if (note) markAppleNoteCopy(index, id, note)
  }
  expect(getAppleNoteCopy(index, 'original')?.noteId).toBe('pellucrane:new')
  // One that was cut off before it knew its note.
  store(index, 'pellucrane:half', '2026-01-04')
  // Neither the marked versions nor the half-made one, which has no original recorded, count as
  // notes to sync.
  expect([...getAppleNoteSyncState(index).keys()]).toEqual(['original'])
})

test("the machine's title stays known beside the user's", () => {
  const index = openTestIndex()
  store(index, 'pellucrane:1', '2026-01-01')
  const titleFacts = () => {
    const note = getAppleNote(index, 'pellucrane:1')
    return [note?.machineTitle, note?.titleUserEdited]
  }
  recordAppleNoteTitle(index, 'pellucrane:1', 'machine', 'Blue Door')
  recordAppleNoteTitle(index, 'pellucrane:1', 'user', 'My Door')
  expect(titleFacts()).toEqual(['Blue Door', true])
  // A later machine title replaces the known one and also ends the mark that the user edited it.
  recordAppleNoteTitle(index, 'pellucrane:1', 'machine', 'Red Door')
  expect(titleFacts()).toEqual(['Red Door', false])
})
