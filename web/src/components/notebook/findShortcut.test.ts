/*
 * Checks which key presses lead to the search box and when it has to unfold first.
 */
import { expect, test } from 'vitest'
import { findShortcutAction } from './findShortcut.ts'

/**
 * The cases take this press as it is or change single keys of it.
 */
const F = { key: 'f', metaKey: true, ctrlKey: false, shiftKey: false, altKey: false }

test.each([
  ['Command-F', F, false, 'focus'],
  ['Control-F with Caps Lock', { ...F, key: 'F', metaKey: false, ctrlKey: true }, false, 'focus'],
  ['Command-F in quiet mode', F, true, 'unfold-then-focus'],
  ['Shift-Command-F', { ...F, shiftKey: true }, false, 'none'],
  ['Option-Command-F', { ...F, altKey: true }, true, 'none'],
  ['a typed f', { ...F, metaKey: false }, false, 'none'],
])('%s', (_what, event, quiet, action) => {
  expect(findShortcutAction(event, quiet)).toBe(action)
})
