/*
 * Checks which of a recording's names displayTitle shows, and apart from that whether anybody has
 * named it. Each case starts from a wire recording and sets only the fields it is about.
 */
import { expect, test } from 'vitest'
import { wireRecording } from '../testing/recordings.ts'
import { displayTitle } from './titleFields.ts'

const STAMP = '2026-07-25T15:44:06Z'

// "Bridge idea" appears twice with different results: stored as the title it is a name, but over a
// stored timestamp it counts as untitled. The placeholder must match as a whole, so "New
// Recording, Oct 22" is a name. An unreadable time ends in the same words as none.
test.each([
  ['a suggestion over a timestamp', { originalTitle: STAMP, suggestedTitle: 'Harbour' }, 'Harbour', false],
  [
    'the name Voice Memos shows over a timestamp',
    { originalTitle: STAMP, voiceMemosName: 'New Recording 2' },
    'New Recording 2',
    true,
  ],
  ['a stored name', { originalTitle: 'Bridge idea' }, 'Bridge idea', false],
  [
    'the stored timestamp tells that nobody named it',
    { originalTitle: STAMP, voiceMemosName: 'Bridge idea' },
    'Bridge idea',
    true,
  ],
  ['a copy without a name', { originalTitle: 'new recording 12 copy' }, 'new recording 12 copy', true],
  ['a name that only begins so', { originalTitle: 'New Recording, Oct 22' }, 'New Recording, Oct 22', false],
  ['a title without an original', { originalTitle: null, title: 'Typed' }, 'Typed', false],
  ['nothing at all', { originalTitle: null, title: null, recordedAt: null }, 'Untitled Recording', true],
  ['no readable time', { originalTitle: null, title: null, recordedAt: '?' }, 'Untitled Recording', true],
])('%s', (_what, known, title, isUntitled) => {
  expect(displayTitle(wireRecording(known))).toMatchObject({ title, isUntitled, titleUserEdited: false })
})

test('without any name the time it was recorded at stands in', () => {
  // Built from local time, so that 3:44 PM is right in whatever zone the test runs. Months count
  // from 0, so 6 is July.
  const recordedAt = new Date(2026, 6, 25, 15, 44).toISOString()
  expect(displayTitle(wireRecording({ originalTitle: null, title: null, recordedAt }))).toMatchObject({
    title: 'Jul 25, 2026, 3:44 PM',
    originalTitle: null,
  })
})

test('a title keeps the name it replaced, as Voice Memos shows it', () => {
  const titled = wireRecording({
    originalTitle: STAMP,
    voiceMemosName: 'New Recording 2',
    suggestedTitle: 'Harbour',
  })
  // The name people saw is kept, not the timestamp in the store.
  expect(displayTitle(titled).originalTitle).toBe('New Recording 2')
})
