/*
 * Checks which mentions of the app `withAppName` renames, and that a name already ending in Pro
 * isn't lengthened twice.
 */
import { expect, test } from 'vitest'
import { withAppName } from './appName.ts'

test.each([
  ['Switch Pellucrane on. Pellucrane’s page', 'Switch Pellucrane Pro on. Pellucrane Pro’s page'],
  ['the Pellucrane iPhone app', 'the Pellucrane iPhone app'],
  ['here and in Pellucrane on your iPhone.', 'here and in Pellucrane on your iPhone.'],
  ['Pellucrane Pro', 'Pellucrane Pro'],
])('%j names the app and not the phone’s', (text, named) => {
  expect(withAppName(text, 'Pellucrane Pro')).toBe(named)
  // Without a name the current one is used, here the plain default, so the text comes back
  // unchanged.
  expect(withAppName(text)).toBe(text)
})
