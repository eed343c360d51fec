import { expect, test } from 'vitest'
import { refrainToTitle } from './refrainTitle.ts'

test.each([
  ['oh and we run the river down to the sea', 'We Run The River Down'],
  ["So, don't you LEAVE me", "Don't You Leave Me"],
  ['♪ down by the harbour ♪', 'Down By The Harbour'],
  ['“harbour lights” are', 'Harbour Lights'],
  ['(stay) 2nd avenue', '(Stay) 2nd Avenue'],
  ['éste río', 'Éste Río'],
  ['oh yeah oh', 'Oh'],
  ['of the', 'Of'],
  ['♪', '♪'],
  ['', 'Untitled sketch'],
])('%j is called %j', (displayText, title) => {
  expect(refrainToTitle({ displayText })).toBe(title)
})
