/*
 * Tries copyText with a clipboard and a copy command that work, refuse, throw or are absent, and
 * checks the boolean it answers.
 */
import { expect, test } from 'vitest'
import { type CopyMeans, copyText } from './copyText.ts'

const works = { writeText: async () => {} }
const refuses = { writeText: () => Promise.reject(new Error('not focused')) }
function throws(): boolean {
  throw new Error('no selection')
}

// The first row's command would give false if it ran, so true shows it was left alone.
test.each<[CopyMeans, boolean]>([
  [{ clipboard: works, execCopy: throws }, true],
  [{ clipboard: refuses, execCopy: () => true }, true],
  [{ execCopy: () => true }, true],
  [{ clipboard: refuses, execCopy: () => false }, false],
  [{ clipboard: refuses, execCopy: throws }, false],
  [{ clipboard: refuses }, false],
])('by %o: %s', async (means, copied) => {
  expect(await copyText('Harbour', means)).toBe(copied)
})
