import { expect, test } from 'vitest'
import type { HelpPublishState, LiveHelp } from '#shared/helpEditing.ts'
import { liveHelpLine, publishConfirmLine } from './helpPublishWords.ts'

const publishedAt = '2026-10-25T12:00:00.000Z'
const day = new Date(publishedAt).toLocaleDateString(undefined, { day: 'numeric', month: 'short' })

test.each<[string, number, LiveHelp | null]>([
  ['Live on 1.4.0: the built-in help. These edits match the built-in help.', 0, null],
  [
    'Live on 1.4.0: the built-in help. 1 entry differ from the built-in help.',
    1,
    { current: null, history: [{ n: 1, publishedAt }] },
  ],
  [
    `Live on 1.4.0: publish 2, ${day}. 3 entries differ from the built-in help.`,
    3,
    { current: 2, history: [{ n: 2, publishedAt }] },
  ],
  [
    'Live on 1.4.0: publish 2. 3 entries differ from the built-in help.',
    3,
    { current: 2, history: [{ n: 1, publishedAt }] },
  ],
])('%s', (line, changed, live) => {
  const state: HelpPublishState = { version: '1.4.0', keySet: true, changed, live, liveError: null }
  expect(liveHelpLine(state)).toBe(line)
})

test('whoever publishes reads how much goes to whom', () => {
  expect(publishConfirmLine('1.4.0', 1)).toBe(
    'Publish 1 entry to everyone on 1.4.0? Every Mac on 1.4.0 shows this help from its next launch, or within a day.',
  )
})
