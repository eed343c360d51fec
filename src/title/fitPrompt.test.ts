import { expect, test, vi } from 'vitest'
import { fitPrompt } from './fitPrompt.ts'

const before = 'Text:\n"""\n'
const after = '\n"""\nWhat is it?'

/** Shortens the text until the whole prompt has so many characters, and answers what is left of the text. */
function beginningThatFits(text: string, room: number) {
  const fits = vi.fn((prompt: string) => prompt.length <= before.length + room + after.length)
  const prompt = fitPrompt({ userPrompt: before + text + after, text }, fits)
  expect(fits.mock.calls.length).toBeLessThan(25)
  expect([prompt.startsWith(before), prompt.endsWith(after), fits(prompt)]).toEqual([true, true, true])
  return prompt.slice(before.length, -after.length)
}

test.each([
  ['down by the river', 17, 'down by the river'],
  ['down by the river', 16, 'down by the'],
  ['down by the river', 11, 'down by the'],
  ['down by the river', 10, 'down by'],
  // "I love you" and "in the river": words without spaces between them.
  ['ฉันรักเธอในแม่น้ำ', 10, 'ฉันรักเธอ'],
  ['aaaaaaaah', 3, 'aaa'],
])('of "%s", %i characters hold "%s"', (text, room, left) => {
  expect(beginningThatFits(text, room)).toBe(left)
})

test('the text of a whole book is shortened in few steps', () => {
  expect(beginningThatFits('la '.repeat(100_000), 3000)).toBe('la '.repeat(1000).trimEnd())
})

test('a question that leaves no room for its text is refused', () => {
  expect(() => beginningThatFits('down by the river', 0)).toThrow('too long')
})
