/*
 * Checks the words that depend on the edition, how the last edition is kept between starts, and
 * how triage names are settled. The wording tests run for both editions and for null, which has to
 * read like music. The storage tests put a fake `localStorage` in place, so nothing real is read
 * or written.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  helpIdFor,
  notebookBucketLabel,
  readStoredEdition,
  storeEdition,
  takeCountTitle,
  takeLabel,
  triageNameDefaults,
  wordsViewForEdition,
} from './edition.ts'
import { DEFAULT_TRIAGE_LABELS, isTriageLabelName, triageLabelsWithDefaults } from './triage.ts'

// Takes the fake storage away again, so that one test's values or errors don't reach the next.
afterEach(() => vi.unstubAllGlobals())

test.each([null, 'music', 'work'] as const)('the words of the edition %s', (edition) => {
  const work = edition === 'work'
  expect(wordsViewForEdition('chords', edition)).toBe(work ? 'text' : 'chords')
  expect(notebookBucketLabel('maybe', 'Held', edition)).toBe(work ? 'Hold' : 'Held')
  // Work has no word of its own for this bucket, so the label passed in comes through.
  expect(notebookBucketLabel('backlog', 'Backlog', edition)).toBe('Backlog')
  expect(takeLabel(3, edition)).toBe(work ? 'Extended note 3' : 'Take 3')
  expect(takeCountTitle(1, edition)).toBe(work ? '1 extended note on this memo' : '1 take of this track')
  expect(takeCountTitle(0, edition)).toBe(work ? '0 extended notes on this memo' : '0 takes of this track')
  expect(helpIdFor('notebook-track/record-a-take', edition)).toBe(
    work ? 'notebook-track/record-more' : 'notebook-track/record-a-take',
  )
  // An entry without a work twin keeps its id in every edition.
  expect(helpIdFor('notebook-track/player', edition)).toBe('notebook-track/player')
})

test('the last edition is remembered, and only a real one', () => {
  const kept = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
  })
  expect(readStoredEdition()).toBeNull()
  storeEdition('work')
  expect(readStoredEdition()).toBe('work')
  // The match is exact: a capital letter is enough for the stored value to count as no edition.
  kept.set('pellucrane.edition', 'Work')
  expect(readStoredEdition()).toBeNull()
})

test('a storage that refuses is no error', () => {
  const refuse = () => {
    throw new DOMException('The operation is insecure.', 'SecurityError')
  }
  vi.stubGlobal('localStorage', { getItem: refuse, setItem: refuse })
  expect(() => storeEdition('work')).not.toThrow()
  expect(readStoredEdition()).toBeNull()
})

test('triage names are the user’s, else those of the edition, and no tag may take them', () => {
  // ` Gold ` is trimmed and kept, while a name of blanks alone falls back to the edition's `Hold`.
  const labels = triageLabelsWithDefaults(
    { keepers: ' Gold ', hold: '  ' },
    triageNameDefaults('work', DEFAULT_TRIAGE_LABELS),
  )
  expect(labels).toEqual({ keepers: 'Gold', hold: 'Hold' })
  expect(triageLabelsWithDefaults(null, triageNameDefaults(null, DEFAULT_TRIAGE_LABELS))).toEqual({
    keepers: 'Keepers',
    hold: 'Maybe',
  })
  // Case and outer spaces don't matter in the comparison. `Maybe` is free here, because hold goes
  // by another name in these labels.
  expect([' gold', 'HOLD', 'Maybe'].map((name) => isTriageLabelName(name, labels))).toEqual([
    true,
    true,
    false,
  ])
})
