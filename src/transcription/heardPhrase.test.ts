/*
 * Pins the phrase for each list of labels: singing wins over humming, and 'Music' is named only
 * when no instrument is, so 'Guitar' with 'Music' is just guitar.
 */
import { expect, test } from 'vitest'
import { heardPhrase } from './heardPhrase.ts'

test.each([
  [['Humming vocal', 'Keyboard'], 'hummed with keys'],
  [['Humming vocal', 'Singing vocal'], 'sung, voice only'],
  [['Singing vocal', 'Drums', 'Guitar', 'Keyboard'], 'sung with drums, guitar and keys'],
  [['Spoken voice'], 'spoken, no music'],
  [['Spoken voice', 'Music'], 'spoken with music'],
  [['Guitar', 'Music'], 'guitar, no vocal'],
  [['Music'], 'music, no vocal'],
  [[], null],
])('%j is told as %j', (labels, phrase) => {
  expect(heardPhrase(labels.map((label) => ({ label })))).toBe(phrase)
})
