/*
 * Checks that notePreview puts a note's text on one line and cuts it to 140 characters, ellipsis
 * included.
 */
import { expect, test } from 'vitest'
import { notePreview } from './linkedNotes.ts'

// 141 letters become 139 and the ellipsis. In the third case the two spaces count as one, so the
// cut at 139 falls just behind a space, which goes too: 138 letters are left.
test.each([
  ['fits', 'a'.repeat(140), 'a'.repeat(140)],
  ['is too long by a letter', 'a'.repeat(141), `${'a'.repeat(139)}…`],
  ['would end in a space', `${'a'.repeat(138)}  bcd`, `${'a'.repeat(138)}…`],
  ['has many lines', ' The Quay \n low\ttide ', 'The Quay low tide'],
])('the preview of a note that %s', (_what, text, preview) => {
  // A snippet wins over the body; an empty one gives way to it.
  expect(notePreview({ snippet: text, bodyText: 'more' })).toBe(preview)
  expect(notePreview({ snippet: '', bodyText: text })).toBe(preview)
})
