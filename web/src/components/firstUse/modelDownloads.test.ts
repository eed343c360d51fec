/*
 * Checks when decideAutoStart lets a missing model be fetched unasked, and that it decides just
 * once.
 */
import { expect, test } from 'vitest'
import { decideAutoStart } from './modelDownloads.ts'

// An unknown model leaves the state undecided, so that a later answer can still start the
// download. In the last row the earlier decision wins over the missing file.
test.each([
  ['not known yet', 'undecided', undefined, false, 'undecided', false],
  ['missing', 'undecided', { downloaded: false }, false, 'decided', true],
  ['on its way', 'undecided', { downloaded: false }, true, 'decided', false],
  ['there', 'undecided', { downloaded: true }, false, 'decided', false],
  ['removed since', 'decided', { downloaded: false }, false, 'decided', false],
] as const)('a model that is %s', (_, before, model, downloading, state, start) => {
  expect(decideAutoStart(before, model, downloading)).toEqual({ state, start })
})
