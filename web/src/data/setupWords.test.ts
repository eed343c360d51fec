/*
 * Checks how setup texts are looked up, filled in, cut at their links and matched with the page
 * definitions. Most tests read the built-in words, so a changed title in setup.json can fail here
 * just as a changed function can. Edited copies come from withSetupText, which returns new words
 * and leaves SETUP_WORDS as it was for the tests that follow.
 */
import { expect, test } from 'vitest'
import { MARKER, OPEN_ANY, parseWelcomePage, SETUP_PAGES } from '#shared/setupPage.ts'
import {
  fillSetup,
  SETUP_WORDS,
  setupParts,
  setupPlainText,
  setupStepTitle,
  setupText,
  withSetupText,
} from './setupWords.ts'

test('placeholders take only the values given, as they are', () => {
  // Only own properties count as values, so {toString} stays although every object inherits one.
  // The "$&" and "{n}" inside a value must come out literally: nothing is scanned twice. 0 is a
  // value too.
  expect(fillSetup('{n} of {total}, {toString}', { n: 0, total: '$& {n}' })).toBe('0 of $& {n}, {toString}')
})

test('an edited copy speaks first, and the built-in words for what it lacks', () => {
  // An empty text is still an edit. Only a missing one falls back on the built-in words.
  const edited = withSetupText(SETUP_WORDS, 'common', 'next', '')
  expect(setupText(edited, 'common', 'next')).toBe('')
  expect(setupText(SETUP_WORDS, 'common', 'next')).toBe('Next')
  expect(setupText({ sections: {} }, 'common', 'counter', { step: 2, steps: 6 })).toBe('Step 2 of 6')
  expect(() => setupText(edited, 'common', 'nothing')).toThrow('setup.json has no common/nothing')
})

test('a step is called by the first line of its page, or by its title', () => {
  const steps = ['welcome', 'models', 'voiceMemos', 'notes', 'name', 'show']
  expect(steps.map((step) => setupStepTitle(SETUP_WORDS, step))).toEqual([
    'Welcome',
    'Transcription Models',
    'Voice Memos',
    'Apple Notes',
    'Terms and Profile',
    'Processing',
  ])
  const edited = withSetupText(SETUP_WORDS, 'notes', 'page', ' Your notes \nand more')
  expect(setupStepTitle(edited, 'notes')).toBe('Your notes')
  // This section has neither a page nor a title, so the error names the title, which is looked up
  // last.
  expect(() => setupStepTitle(SETUP_WORDS, 'common')).toThrow('setup.json has no common/title')
})

test('links are cut out in order, and read as their words where none can be shown', () => {
  // The index counts links, not parts: "read [more" is the third part but link 1. A link ends at
  // the first closing bracket, and empty brackets are plain text.
  expect(setupParts('[Ask], [read [more] now] []')).toEqual([
    { link: 'Ask', index: 0 },
    { text: ', ' },
    { link: 'read [more', index: 1 },
    { text: ' now] []' },
  ])
  expect(setupPlainText('**See [the *terms*]** now')).toBe('See the terms now')
})

test('every built-in page has its controls and states, each once', () => {
  const found = Object.keys(SETUP_PAGES).map((section) => {
    const lines = setupText(SETUP_WORDS, section, 'page').split('\n')
    // A line that doesn't match adds nothing, since flatMap drops the empty list. The names stay
    // in the order of their lines.
    const names = (shape: RegExp) => lines.flatMap((line) => shape.exec(line)?.[1] ?? [])
    return [section, { markers: names(MARKER), fences: names(OPEN_ANY) }]
  })
  // Lists are compared with their order and length, so a control that is missing, doubled or moved
  // fails.
  expect(Object.fromEntries(found)).toEqual(SETUP_PAGES)
  const models = parseWelcomePage(setupText(SETUP_WORDS, 'models', 'page')).blocks
  expect(models.flatMap((block) => (block.kind === 'marker' ? block.name : []))).toEqual([
    'models',
    'reports',
    'usage',
  ])
})
