/*
 * Checks how the recogniser's printed JSON is read, turned into timed lines and scored, and how
 * its failures are reported. Most cases build a raw string with `output`, parse it and pass the
 * result on, so the parser is exercised along with what follows it. One case runs the real helper,
 * and the last watches the logger.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { logger } from '../diagnostics/logger.ts'
import {
  leadingWordConfidence,
  noteSpeechTranscriberFallback,
  parseSpeechTranscriberOutput,
  SpeechTranscriberUnavailableError,
  speechTranscriberSegments,
  transcribeWithSpeechTranscriber,
} from './speechTranscriber.ts'

const word = { text: 'one', confidence: 0.5 }
/**
 * `changes` is spread last and so replaces the good values; a key set to undefined vanishes in
 * `JSON.stringify`, which is how a missing field is made.
 */
const output = (changes: object) =>
  JSON.stringify({ text: 'one', locale: 'en_US', results: [{ text: 'one', words: [word] }], ...changes })

test.each([
  ['no JSON', 'Killed: 9'],
  ['a list', '[]'],
  ['no text', output({ text: undefined })],
  ['an empty locale', output({ locale: '' })],
  ['no results', output({ results: null })],
  ['a result without words', output({ results: [{ text: 'one', words: [] }, { text: 'two' }] })],
  ['a word without text', output({ results: [{ text: 'one', words: [word, { text: 1 }] }] })],
])('refuses %s', (_, raw) => {
  expect(parseSpeechTranscriberOutput(raw)).toBeNull()
})

// A result without a start counts from 0 and lands at the sample's start, 7.0004, kept as 7; one
// at 1.5 becomes 8.5004, kept as 8.5. The blank result is dropped, and so is 'made up', where the
// level of -60 lies under the gate of -45.
test('each result that can be heard is a line at its place', () => {
  const results = [
    { text: ' no times ', words: [] },
    { text: ' ', words: [], start: 1, end: 2 },
    { text: 'made up', words: [], start: 1 },
    { text: '"Down" [music]', words: [], start: 1.5, end: 2.0004 },
  ]
  const parsed = parseSpeechTranscriberOutput(output({ results }))
  const gate = { levelsDbfs: [-20, -60, -20], gateDbfs: -45 }
  expect(parsed && speechTranscriberSegments(parsed, 7.0004, gate)).toEqual([
    { t: 7, text: 'no times' },
    { t: 8.5, text: '"Down" [music]' },
  ])
})

// Blank results, results without a numeric score and blank words are passed over. The seven scores
// left are 0 to 0.6, whose sum of 2.1 gives 0.3; counting the blank word too would give about
// 0.21.
test('the leading confidence is that of the first seven words that have one', () => {
  const scored = (confidence: unknown, text = 'word') => ({ text, confidence })
  const results = [
    { text: ' ', words: [scored(0)] },
    { text: 'unscored', words: [scored('0.1')] },
    { text: 'ten words', words: [scored(0, ' '), ...Array.from({ length: 10 }, (_, at) => scored(at / 10))] },
  ]
  const parsed = parseSpeechTranscriberOutput(output({ results }))
  expect(leadingWordConfidence(parsed?.results ?? [])).toBeCloseTo(0.3)
  expect(leadingWordConfidence([])).toBeNull()
})

test('the tool of this build says that it can recognise nothing, and why', async () => {
  // The pattern doesn't admit 'helper not found', so the helper has to exist for this to pass.
  await expect(transcribeWithSpeechTranscriber('take.wav')).rejects.toMatchObject({
    name: 'SpeechTranscriberUnavailableError',
    message: expect.stringMatching(/^(on-device speech recognition needs macOS 26|this build has no .*)$/),
  })
})

test('what this Mac lacks is told once, a failure each time', () => {
  const info = vi.spyOn(logger, 'info').mockReturnValue()
  const warn = vi.spyOn(logger, 'warn').mockReturnValue()
  // Registered before the assertions, so the spies are removed even when one of them fails.
  onTestFinished(() => void vi.restoreAllMocks())
  for (const reason of ['needs macOS 26', 'needs macOS 26', 'no model for de_AT']) {
    noteSpeechTranscriberFallback(new SpeechTranscriberUnavailableError(reason))
    noteSpeechTranscriberFallback(new Error('crashed'))
  }
  expect(info.mock.calls.map(([, fields]) => fields?.reason)).toEqual([
    'needs macOS 26',
    'no model for de_AT',
  ])
  expect(warn).toHaveBeenCalledTimes(3)
})
