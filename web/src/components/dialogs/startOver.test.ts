/*
 * Pins down what confirms a wipe, which keys ask for one, and that setup is armed and the page
 * reloaded only after a wipe that succeeded.
 */
import { expect, test, vi } from 'vitest'
import { isStartOverShortcut, resetConfirmed, startOverAndReload } from './startOver.ts'

// Space around the word is forgiven; a capital letter or a full stop is not.
test.each([
  ['reset', true],
  [' reset\t', true],
  ['Reset', false],
  ['reset.', false],
  ['', false],
])('%j confirms: %s', (typed, confirms) => {
  expect(resetConfirmed(typed)).toBe(confirms)
})

test('only Shift-Command-S asks for it, in either case', () => {
  const key = { key: 'S', metaKey: true, shiftKey: true, altKey: false, ctrlKey: false }
  expect([key, { ...key, key: 's' }].map(isStartOverShortcut)).toEqual([true, true])
  // Each entry spoils one property of a combination that passes, so each condition is tested by
  // itself.
  const others = [{ shiftKey: false }, { metaKey: false }, { altKey: true }, { ctrlKey: true }, { key: 'a' }]
  for (const other of others) expect(isStartOverShortcut({ ...key, ...other })).toBe(false)
})

test('the page goes to setup only once everything is wiped', async () => {
  const done: string[] = []
  const steps = { armFirstUse: () => done.push('armed'), reload: () => done.push('reloaded') }
  // The failing wipe goes first, while `done` is empty, so the empty list proves that neither
  // later step ran.
  const fails = vi.fn().mockRejectedValue(new Error('The take in hand'))
  await expect(startOverAndReload({ ...steps, startOver: fails })).rejects.toThrow('The take in hand')
  expect(done).toEqual([])
  await startOverAndReload({ ...steps, startOver: async () => void done.push('wiped') })
  expect(done).toEqual(['wiped', 'armed', 'reloaded'])
})
