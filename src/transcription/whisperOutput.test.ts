/*
 * Feeds hand-made model output to the parsers and checks which words survive. The helpers build
 * JSON in the shape of whisper-cli; the reference tool's JSON is built within its own tests. Most
 * cases run in both modes, since lyrics have looser limits and lose their wrapping quotes.
 */
import { expect, test } from 'vitest'
import type { SpeechGate } from './heardLines.ts'
import { parseCommandJson, parseWhisperCppJson, parseWhisperJson } from './whisperOutput.ts'

/**
 * Without measured levels no line in these tests is lost to the gate, so only the other filters
 * show.
 */
const noGate: SpeechGate = { levelsDbfs: [], gateDbfs: -45 }

/**
 * The leading mark has a very low probability on purpose: counted in, it would pull 0.5 and 0.3
 * down from a mean of 0.4 to 0.27, under the limit for speech. An item without probabilities has
 * no mean and is believed.
 */
const cppItem = (text: string, from: number, to: number, ...probabilities: number[]) => ({
  text,
  offsets: { from, to },
  tokens: [{ text: '[_BEG_]', p: 0.01 }, ...probabilities.map((p) => ({ text: 'word', p }))],
})

const cppJson = (...transcription: object[]) => JSON.stringify({ transcription })

test('whisper-cli: sounds, doubtful words and words out of silence go, the rest gets its place', () => {
  const raw = cppJson(
    cppItem(' [BLANK_AUDIO]', 0, 1000, 0.9),
    cppItem(' *guitar playing*', 0, 1000, 0.9),
    cppItem(' Down (Music] the\triver ', 2400, 3000, 0.5, 0.3),
    cppItem(' *she sang it so well*', 3000, 3500),
    cppItem(' Thank you', 5000, 5900, 0.9),
    cppItem(' doubtful', 3000, 3900, 0.3, 0.3),
  )
  // Only the fourth second is loud; the line from 2.4 to 3.0 touches it.
  const gate = { levelsDbfs: [-60, -60, -60, -20, -60, -60], gateDbfs: -45 }
  // Times are moved by the ten seconds at which the sample starts: 2400 ms becomes 12.4. The line
  // between asterisks stays because an event marker has at most three words.
  const segments = [
    { t: 12.4, text: 'Down the river' },
    { t: 13, text: '*she sang it so well*' },
  ]
  expect(parseWhisperCppJson(raw, 10, gate, 'speech')).toEqual({
    text: 'Down the river\n*she sang it so well*',
    segments,
  })
  // A mean of 0.3 is below the 0.35 for speech but above the 0.22 for lyrics, so this line comes
  // back.
  const lyrics = parseWhisperCppJson(raw, 10, gate, 'lyrics')
  expect(lyrics.segments).toEqual([...segments, { t: 13, text: 'doubtful' }])
})

test('whisper-cli: quotes around lines are the singer’s only when spoken', () => {
  // Two of three lines are quoted, enough of a majority for lyrics to lose the quotes.
  const raw = cppJson(...['"one"', '"two"', 'three'].map((text, index) => cppItem(text, index * 1000, 0, 1)))
  expect(parseWhisperCppJson(raw, 0, noGate, 'speech').text).toBe('"one"\n"two"\nthree')
  expect(parseWhisperCppJson(raw, 0, noGate, 'lyrics').segments.map(({ text }) => text)).toEqual([
    'one',
    'two',
    'three',
  ])
})

test('the reference tool: what its filters refuse does not come back with the whole text', () => {
  const segment = { text: ' Thank you for watching', start: 0, end: 2 }
  const raw = (facts: object) => JSON.stringify({ text: segment.text, segments: [{ ...segment, ...facts }] })
  const heard = (facts: object, mode: 'speech' | 'lyrics') =>
    parseWhisperJson(raw(facts), 0, noGate, mode).text !== ''
  // The first two lie between the limits of the modes: 0.7 between 0.6 and 0.9, and -1.2 between
  // -1 and -1.5. The third is beyond both, and missing figures count as no doubt.
  const doubts = [{ no_speech_prob: 0.7 }, { avg_logprob: -1.2 }, { no_speech_prob: 0.95 }, {}]
  expect(doubts.map((facts) => heard(facts, 'speech'))).toEqual([false, false, false, true])
  expect(doubts.map((facts) => heard(facts, 'lyrics'))).toEqual([true, true, false, true])
})

test('the reference tool: a text without segments is kept, without times', () => {
  const raw = JSON.stringify({ text: ' "Down\nthe (silence) river" ' })
  expect(parseWhisperJson(raw, 5, noGate, 'speech')).toEqual({ text: '"Down the river"', segments: [] })
  expect(parseWhisperJson(raw, 5, noGate, 'lyrics')).toEqual({ text: 'Down the river', segments: [] })
})

test.each([parseWhisperCppJson, parseWhisperJson])(
  'plain text is the transcript, half a file is not',
  (parse) => {
    expect(parse(' Down the river\n', 0, noGate, 'speech')).toEqual({ text: 'Down the river', segments: [] })
    // The opening brace marks it as JSON that was cut off, so it throws instead of passing as
    // plain text.
    expect(() => parse('{"transcription": [{"text": " Down', 0, noGate, 'speech')).toThrow(
      'no readable transcript',
    )
  },
)

test('a command is one line of words', () => {
  // Items are joined by a space, and the extra one around the empty item collapses.
  expect(parseCommandJson(cppJson({ text: ' Rewind ' }, { text: '' }, { text: '30 seconds. [SOUND]' }))).toBe(
    'Rewind 30 seconds.',
  )
  // Plain text loses its sound markers here too, while the parsers for recordings only trim it.
  expect(parseCommandJson(' play (noise)\n')).toBe('play')
})
