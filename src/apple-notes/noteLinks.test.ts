/*
 * Checks which takes are suggested for which notes, first by the score of two texts, then through
 * an index on disk. The index tests store notes and takes, refresh a scope and read the automatic
 * links back. In the long one each step builds on the rows that the last one left, so their order
 * counts.
 */
import { expect, test, vi } from 'vitest'
import { SONGS } from '../../scripts/sample-library/songs.ts'
import { storeSungTake } from '../../test/sungTake.ts'
import { openTestIndex } from '../../test/testIndex.ts'
import type { WritableIndex } from '../database/access.ts'
import { removeAppleNoteLink } from '../database/appleNoteLinks.ts'
import { setAppleNoteLyricOverride, upsertAppleNote } from '../database/appleNotes.ts'
import { setRecordingStates } from '../database/recordingState.ts'
import { withIndexAt } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { findNoteTakeLinks } from './noteLinks.ts'
import { refreshNoteLinks } from './refreshNoteLinks.ts'

const LINES = SONGS.flatMap(({ lines }) => lines)
const [A = '', B = ''] = LINES

// The scores fit the larger of the two sides' shares: two lines of four against twelve give 2/4,
// and a line repeated in three gives 2/3. Two of ten give 0.2, under the minimum of 0.3. One line
// of two would pass with 1/2, so sharesEnoughLines has to refuse it.
test.each([
  ['one line of two', [A, LINES[2]], [A, LINES[3], LINES[4]], []],
  ['two lines of ten', LINES.slice(0, 10), [A, B, ...LINES.slice(10, 20)], []],
  ['two lines of four', LINES.slice(0, 4), [A, B, ...LINES.slice(10, 20)], [0.5]],
  ['one line that the note repeats', [A, LINES[2], A], [A, LINES[5], LINES[6]], [2 / 3]],
  ['one line that is sung twice', [A, LINES[2]], [A, LINES[5], A], [2 / 3]],
  [
    'two lines with a wrong word each',
    [A, B],
    [A.replace('lantern', 'button'), B.replace('water', 'wind')],
    [1],
  ],
  ['lines too short to tell a song', ['let it go', 'oh my love'], ['let it go', 'oh my love'], []],
])('a note and a take that share %s', (_, note, take, scores) => {
  const links = findNoteTakeLinks(
    [{ noteId: 'n', bodyText: note.join('\n') }],
    [{ recordingId: 'r', transcript: take.join('\n'), segments: [] }],
  )
  expect(links).toEqual(scores.map((score) => ({ noteId: 'n', recordingId: 'r', score })))
})

function storeNote(index: WritableIndex, noteId: string, lines: readonly string[]) {
  upsertAppleNote(index, {
    noteId,
    title: null,
    bodyText: lines.join('\n'),
    folder: 'iCloud / Songs',
    createdAt: null,
    modifiedAt: null,
    syncedAt: '2026-02-01T00:00:00.000Z',
    lyricVerdict: 'maybe',
  })
}

test('suggestions follow the words, the verdicts and the archive, and never come back once dismissed', async () => {
  const index = openTestIndex()
  // The thread opens the index by its path, so the refresh needs the same database file and not
  // this connection.
  const withIndex = withIndexAt(index.name)
  const links = () =>
    index
      .prepare<[], string>(
        "SELECT note_id || '>' || target_id FROM apple_note_links WHERE origin = 'auto' ORDER BY 1",
      )
      .pluck()
      .all()
  const first = LINES.slice(0, 8)
  const second = LINES.slice(8, 16)
  expect(await refreshNoteLinks({}, withIndex)).toEqual({ notes: 0, takes: 0, links: 0 })

  storeNote(index, 'first', first)
  storeNote(index, 'second', second)
  storeSungTake(index, 'r1', first)
  storeSungTake(index, 'r2', first)
  storeSungTake(index, 'r3', second)
  storeSungTake(index, 'made up', second, { speechKind: 'hallucinated' })
  // Four takes are stored but three count: the hallucinated one drops out before the comparison,
  // or it would be a second link for the same words.
  expect(await refreshNoteLinks({}, withIndex)).toEqual({ notes: 2, takes: 3, links: 3 })
  expect(links()).toEqual(['first>r1', 'first>r2', 'second>r3'])

  storeSungTake(index, 'r1', second)
  setRecordingStates(index, ['r2'], 'trashed')
  // Only r1 is in scope: its old link to the first note gives way to one with the second, while
  // the trashed r2 keeps its link until a refresh covers it.
  await refreshNoteLinks({ recordingIds: ['r1'] }, withIndex)
  expect(links()).toEqual(['first>r2', 'second>r1', 'second>r3'])

  removeAppleNoteLink(index, { noteId: 'second', targetKind: 'recording', targetId: 'r3' })
  setAppleNoteLyricOverride(index, 'first', 'not')
  // The words of r3 still match, so linkNotes finds that pair again; the dismissal has to outlast
  // the replacing of links.
  await refreshNoteLinks({ noteIds: ['first', 'second'] }, withIndex)
  expect(links()).toEqual(['second>r1'])

  // The last note that counted as lyrics.
  setAppleNoteLyricOverride(index, 'second', 'not')
  // Without notes no takes are read, but the empty result must still replace the old links, or
  // this one would stay.
  await refreshNoteLinks({ noteIds: ['second'] }, withIndex)
  expect(links()).toEqual([])
})

test('a refresh that fails leaves the old suggestions, and says so in the log only', async () => {
  const logged: unknown[] = []
  vi.spyOn(logger, 'warn').mockImplementation((event, fields) => void logged.push([event, fields]))
  const index = openTestIndex()
  const withIndex = withIndexAt(index.name)
  storeNote(index, 'n', LINES.slice(0, 8))
  storeSungTake(index, 'r', LINES.slice(0, 8))
  await refreshNoteLinks({}, withIndex)
  // A trigger lives in the database, so it also stops a writer on another connection. The link
  // counted at the end shows that a failed replacement loses nothing.
  index.exec(
    `CREATE TRIGGER refuse BEFORE INSERT ON apple_note_links BEGIN SELECT RAISE(ABORT, 'no room'); END`,
  )
  expect(await refreshNoteLinks({}, withIndex)).toBe(null)
  // The bare message has to survive the way out of the thread, which is why noteLinksThread throws
  // a plain Error anew.
  expect(logged).toEqual([['note_links.refresh.failed', { message: 'no room' }]])
  expect(index.prepare('SELECT count(*) FROM apple_note_links').pluck().get()).toBe(1)
})
