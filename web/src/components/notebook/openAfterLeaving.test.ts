/*
 * One letter stands for one id. When b, d and e leave together, the search goes on behind e, the
 * last gone, and opens f, though c is nearer to b and still there.
 */
import { expect, test } from 'vitest'
import { openAfterLeaving } from './openAfterLeaving.ts'

const list = (letters: string) => [...letters]

test.each<[string, string, string, string | null, string | null | undefined]>([
  ['the next one follows', 'abcd', 'acd', 'b', 'c'],
  ['after the last row, the first', 'abc', 'ab', 'c', 'a'],
  ['several leave at once', 'abcdefghij', 'acfghij', 'b', 'f'],
  ['nothing is left', 'a', '', 'a', null],
  ['it is still there', 'abc', 'ac', 'c', undefined],
  ['it was not in the list', 'abc', 'ab', 'x', undefined],
  ['nothing was open', 'abc', 'ab', null, undefined],
])('%s', (_what, before, now, openId, next) => {
  expect(openAfterLeaving(list(before), list(now), openId)).toBe(next)
})
