import { expect, test } from 'vitest'
import { mergeClassNames } from './classNames.ts'

test.each([
  [['bg-faint p-2', false, { 'bg-accent': true }], 'p-2 bg-accent'],
  // The size and the colour of a text are two things, whatever we call the size.
  [['text-body text-soft', 'text-title'], 'text-soft text-title'],
  [['text-faint text-small', 'text-accent'], 'text-small text-accent'],
  [['rounded-control shadow-panel', 'rounded-full shadow-none'], 'rounded-full shadow-none'],
])('%j is %s', (parts, classes) => {
  expect(mergeClassNames(...parts)).toBe(classes)
})
