import { expect, test } from 'vitest'
import { sanitizeShareFilename } from './shareFilename.ts'

test.each([
  [null, 'recording.bin'],
  ['  ', 'recording.bin'],
  ['Quay', 'Quay.bin'],
  ['../../etc/Quay: take 2.WAV', 'Quay- take 2.WAV'],
  ['v1.2 of it all.m4a', 'v1.2 of it all.m4a'],
  ['.m4a', 'recording.m4a'],
  [`${'a'.repeat(200)}.wav`, `${'a'.repeat(120)}.wav`],
])('a file proposed as %j is called %j', (proposed, name) => {
  expect(sanitizeShareFilename(proposed)).toBe(name)
})
