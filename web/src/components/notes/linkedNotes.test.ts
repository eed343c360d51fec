import { expect, test } from 'vitest'
import { notePreview } from './linkedNotes.ts'

test.each([
  ['fits', 'Home', 'a'.repeat(140), 'a'.repeat(140)],
  ['is too long by a letter', 'Home', 'a'.repeat(141), `${'a'.repeat(139)}…`],
  ['would end in a space', 'Home', `${'a'.repeat(138)}  bcd`, `${'a'.repeat(138)}…`],
  ['begins with its title', 'The  Quay', 'The Quay \n low tide', 'low tide'],
  ['is only its title', 'The Quay', 'The Quay', ''],
  ['begins with a longer word than its title', 'Home', 'Homeward bound', 'Homeward bound'],
  ['has no title', null, '  low\ttide ', 'low tide'],
])('the preview of a note that %s', (_what, title, bodyText, preview) => {
  expect(notePreview({ title, bodyText })).toBe(preview)
})
