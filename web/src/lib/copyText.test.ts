import { expect, test } from 'vitest'
import { copyText } from './copyText.ts'

const works = { writeText: async () => {} }
const refuses = { writeText: () => Promise.reject(new Error('not focused')) }
const throws = (): boolean => {
  throw new Error('no selection')
}

test.each([
  [{ clipboard: works, execCopy: throws }, true],
  [{ clipboard: refuses, execCopy: () => true }, true],
  [{ execCopy: () => true }, true],
  [{ clipboard: refuses, execCopy: () => false }, false],
  [{ clipboard: refuses, execCopy: throws }, false],
  [{ clipboard: refuses }, false],
])('by %o: %s', async (means, copied) => {
  expect(await copyText('Harbour', means)).toBe(copied)
})
