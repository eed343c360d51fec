/*
 * Checks which characters a stem loses, and its limits of 120 units and 230 bytes.
 */
import { expect, test } from 'vitest'
import { safeFileStem } from './fileStem.ts'

// At 3 bytes each, 76 of '海' make 228; a 77th would pass 230.
test.each([
  ['  My/Song: take 2?  ', 'My-Song- take 2-'],
  ['a\\:*?"<>|b', 'a-b'],
  ['two\n\tlines\0', 'two lines-'],
  ['../../up', '-..-up'],
  ['…and then', '…and then'],
  ['...and then', 'and then'],
  ['', 'recording'],
  [' . ', 'recording'],
  ['a'.repeat(200), 'a'.repeat(120)],
  [`${'a'.repeat(119)}🎸b`, 'a'.repeat(119)],
  ['海'.repeat(200), '海'.repeat(76)],
  ['🎸'.repeat(200), '🎸'.repeat(57)],
])('%j is kept as %j', (title, stem) => {
  expect(safeFileStem(title)).toBe(stem)
})
