/*
 * Checks that sending several tracks to Notes goes on past failures, and how the outcome is put
 * into words. A fake `send` fails or loses the sound for chosen ids, and the result goes through
 * both summary functions. The last test covers the title that is sent along with a take.
 */
import { expect, test } from 'vitest'
import { recording, take } from '../../testing/recordings.ts'
import { audioMissedSummary, sendMemosToNotes, sendTitleFor, sendToNotesSummary } from './sendToNotes.ts'

/**
 * A Map keeps its insertion order, so the ids go out as A, B, C and the first failure named is
 * predictable.
 */
const TITLES = new Map([
  ['A', 'Night drive'],
  ['B', 'Harbour'],
  ['C', 'Lantern'],
])
const titleOf = (id: string) => TITLES.get(id) ?? 'Untitled'

/** Sends three tracks, of which these fail or lose their sound. */
async function summaryOf(failing: string, silent = '') {
  const tried: string[] = []
  // Each id is one letter, so a string such as 'BC' serves as a set of ids, and '' matches none of
  // them.
  const result = await sendMemosToNotes([...TITLES.keys()], async (id) => {
    tried.push(id)
    if (failing.includes(id)) throw new Error(`No transcript to export`)
    return silent.includes(id) ? { audio: 'failed', audioError: 'too large' } : { audio: 'attached' }
  })
  // Holds for every row below, even where all three fail: an error ends neither the loop nor the
  // order.
  expect(tried).toEqual(['A', 'B', 'C'])
  return [sendToNotesSummary(result, titleOf), audioMissedSummary(result, titleOf)]
}

// Columns are the failing ids, the silent ids, the failure summary and the audio summary. With
// 'BC', one is sent, “Harbour” is named with its error, and Lantern is only counted as 1 more.
test.each([
  ['', '', null, null],
  ['B', '', '2 added to Notes. Could not send “Harbour”: No transcript to export', null],
  ['BC', '', '1 added to Notes. Could not send “Harbour” (and 1 more): No transcript to export', null],
  ['ABC', '', 'Could not send “Night drive” (and 2 more): No transcript to export', null],
  ['', 'B', null, "Audio couldn't be attached to “Harbour”; the text is in Notes."],
  ['', 'ABC', null, "Audio couldn't be attached to “Night drive” (and 2 more); the text is in Notes."],
])('where “%s” fail and “%s” lose their sound, the others are sent all the same', async (...given) => {
  const [failing, silent, ...summaries] = given
  expect(await summaryOf(failing, silent)).toEqual(summaries)
})

test('only the work edition gives a take’s note another title than the saved one', () => {
  // Null leaves the note with its saved title. A plain recording gets null even in the work
  // edition.
  expect(sendTitleFor(take(2), 'music')).toBeNull()
  expect(sendTitleFor(take(2), 'work')).toBe('Night drive — Extended note 2')
  expect(sendTitleFor(recording('A'), 'work')).toBeNull()
})
