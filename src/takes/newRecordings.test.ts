import { expect, test } from 'vitest'
import { newRecordingTitle, noteTitleFromWords } from './newRecordings.ts'

test('a new recording is named for when it began, on this clock and with plain spaces', () => {
  expect(newRecordingTitle(new Date(2026, 9, 22, 14, 15))).toBe('New Recording, Oct 22, 2026, 2:15 PM')
  expect(newRecordingTitle(new Date(2026, 2, 5, 9, 5))).toBe('New Recording, Mar 5, 2026, 9:05 AM')
})

const a = (count: number) => 'a'.repeat(count)

test.each([
  ['\n  \n  Under the pier  \nsecond', 'Under the pier'],
  [a(60), a(60)],
  [a(70), `${a(60)}…`],
  [`${a(45)} ${a(30)}`, `${a(45)}…`],
  [`${a(20)} ${a(50)}`, `${a(20)} ${a(39)}…`],
  [`${a(40)}, — ${a(30)}`, `${a(40)}…`],
  [`${a(59)}🎸${a(9)}`, `${a(59)}…`],
  [' \n\n', 'its date'],
])('words that begin %j name their track %j', (text, name) => {
  expect(noteTitleFromWords(text, 'its date')).toBe(name)
})
