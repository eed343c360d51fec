/*
 * Checks which drafts are held back, and with which words.
 */
import { expect, test } from 'vitest'
import { supportDraftProblem } from './supportForm.ts'

// The third message has 5,002 characters but passes, since 5,000 remain after trimming.
test.each([
  [' \n', 'nobody', 'Write a message first.'],
  ['a'.repeat(5001), 'nobody', "That's longer than 5,000 characters."],
  [` ${'a'.repeat(5000)} `, '', null],
  ['Help', 'ada@example', "That email doesn't look right."],
  ['Help', ' ada@example.org ', null],
])('%.5j from %j', (message, replyEmail, problem) => {
  expect(supportDraftProblem({ message, replyEmail })).toBe(problem)
})
