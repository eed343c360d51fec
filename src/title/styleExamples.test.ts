/*
 * Checks the block of the user's own titles that ends a title prompt: how its lines are cut, when
 * there are too few for a block, and which environment values turn it on.
 */
import { expect, test } from 'vitest'
import { buildUserPrompt } from './prompts.ts'
import { formatTitleStyleExamples, titleStyleExamplesEnabled } from './styleExamples.ts'

const example = { machineTitle: 'Song about\n a harbour', userTitle: 'Harbour lights', excerpt: null }
const long = { ...example, machineTitle: 'm'.repeat(90), userTitle: 'u'.repeat(90), excerpt: 'e'.repeat(50) }

test("three of the user's own titles end the prompt", () => {
  // The emoji takes two UTF-16 units, so 38 letters and the emoji fill all 40. With room needed
  // for the ellipsis, it's dropped whole, not split.
  const words = { ...example, excerpt: `${'a'.repeat(38)}😀 lights` }
  const prompt = buildUserPrompt({ transcript: 'hello', styleExamples: [example, words, example] })
  expect(prompt.split('\n').slice(-4)).toEqual([
    "This songwriter's own titles for other takes (match this style):",
    '- "Song about a harbour" → "Harbour lights"',
    `- "Song about a harbour" → "Harbour lights" (${'a'.repeat(38)}…)`,
    '- "Song about a harbour" → "Harbour lights"',
  ])
})

test('too few examples, and a short one after one that no longer fits, make no block', () => {
  expect(formatTitleStyleExamples([example, example])).toBeNull()
  // The heading and two long lines leave no room for a third. Filling stops there, so the short
  // one isn't tried, and two are below the minimum of three.
  expect(formatTitleStyleExamples([long, long, long, example])).toBeNull()
  expect(formatTitleStyleExamples([example, long, example, long, example])?.split('\n')).toHaveLength(5)
  expect(formatTitleStyleExamples(Array(9).fill(example))?.split('\n')).toHaveLength(7)
})

test.each([
  [' TRUE ', true],
  ['1', true],
  ['yes', false],
  [undefined, false],
])('with %j in the environment they are on: %s', (value, isOn) => {
  expect(titleStyleExamplesEnabled({ PELLUCRANE_TITLE_STYLE_EXAMPLES: value })).toBe(isOn)
})
