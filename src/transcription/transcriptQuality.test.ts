/*
 * Pins down how heard text is sorted into empty, hallucinated, background, lyrics or speech. The
 * table feeds lines and facts through `assessTranscriptQuality`, with many rows sitting right at a
 * threshold. The other tests cover stored words, the measures themselves, numeric tokens and which
 * verdicts are trusted.
 */
import { expect, test } from 'vitest'
import type { SpeechKind } from '../shared/transcript.ts'
import {
  assessTranscriptQuality,
  type HeardText,
  isNumericToken,
  isTranscriptTrusted,
  judgeStoredWords,
} from './transcriptQuality.ts'

const times = (count: number, line: string) => Array.from({ length: count }, () => line)
/**
 * Gives `word0 word1 …`. The letters keep these from counting as numeric tokens, so only their
 * number matters.
 */
const words = (count: number) => Array.from({ length: count }, (_, index) => `word${index}`).join(' ')
const river = 'Down the river'
const variants = [`And ${river}`, `${river} again`, `${river} we go`]
const verses = ['I walked out', 'The lamp is low', 'My coat is wet', 'Nobody calls', 'Somewhere a dog barks']

// Each row has a name, lines, facts and the expected kind. The refrain has 15 lines of which 9 are
// repeats (0.6), but just 5 follow their own double, so it is no loop. The chorus sung three times
// repeats 9 of 12 lines, exactly the 0.75 that is still allowed; two lines in turns reach 0.8.
// Over 60 seconds, 14 words fall below 0.25 a second and 15 meet it. Nine words in 29 seconds are
// 18.6 a minute, under the 20 that music needs.
test.each<[string, string[], Partial<HeardText>, string]>([
  ['white space', [' ', '\t'], { contentStyle: 'Sung' }, 'empty'],
  ['one line over and over', times(6, river), {}, 'hallucinated'],
  ['one line and its variants', [...times(6, river), ...variants], {}, 'hallucinated'],
  [
    'a refrain between verses',
    verses.flatMap((verse) => [river, river, verse]),
    { contentStyle: 'Sung' },
    'lyrics',
  ],
  ['a chorus sung twice', times(2, `${river}\nthe night is long`), { contentStyle: 'Sung' }, 'lyrics'],
  [
    'a chorus sung three times',
    times(3, `${river}\n${river}\nall night\nuntil dawn`),
    { contentStyle: 'Sung' },
    'lyrics',
  ],
  ['two lines, each over and over', [...times(4, river), ...times(3, 'Go home')], {}, 'hallucinated'],
  ['two lines in turns over and over', times(5, `${river}\nGo home`), {}, 'hallucinated'],
  ['a song without spaces', ['夜の海を渡って君に会いに行くよ'], { sampleSeconds: 40 }, 'speech'],
  ['a line sung three times', times(3, `${river}!`), {}, 'speech'],
  ['counted numbers', ['1, 2, 3,', '4.'], {}, 'hallucinated'],
  ['one line of numbers', ['1 2 3 4'], {}, 'speech'],
  ['14 words a minute', [words(14)], { sampleSeconds: 60 }, 'background'],
  ['15 words a minute', [words(15)], { sampleSeconds: 60 }, 'speech'],
  ['one word in half a minute', ['Hello'], { sampleSeconds: 30 }, 'speech'],
  ['a few words over a guitar', [words(9)], { sampleSeconds: 29, contentStyle: 'Guitar' }, 'background'],
  ['a radio next door', [words(9)], { sampleSeconds: 29, backgroundVoice: true }, 'background'],
  ['a few sung words', [words(9)], { sampleSeconds: 29, contentStyle: 'Mixed' }, 'lyrics'],
  ['typed words', ['Hello'], { contentStyle: 'Guitar' }, 'speech'],
])('%s', (_, lines, facts, kind) => {
  // Without a length the text counts as typed: it can't be sparse, and its pace is reckoned over
  // one second, so a single word makes 60 a minute.
  const heard = { text: lines.join('\r\n'), sampleSeconds: 0, ...facts }
  expect(assessTranscriptQuality(heard).speechKind).toBe(kind)
})

test('stored words are judged by the rules of today, unless they may be what is left of a loop', () => {
  const chorus = [river, 'the night is long']
  const judge = (lines: string[], speechKind: SpeechKind) =>
    judgeStoredWords({ text: lines.join('\n'), sampleSeconds: 20, speechKind })
  // No line follows its own double here, so the old verdict is dropped and the text is judged
  // anew.
  expect(judge([...chorus, ...chorus], 'hallucinated')).toBe('speech')
  // The exclamation mark doesn't make another line, so two in a row are the same and the old
  // verdict stays. Only a hallucinated verdict is kept this way, as the next case shows.
  expect(judge([river, `${river}!`, 'Go home'], 'hallucinated')).toBe('hallucinated')
  expect(judge([river, `${river}!`, 'Go home'], 'background')).toBe('speech')
})

test('the measures count lines as the same whatever their case and end', () => {
  const text = `${river}\n\n${river.toUpperCase()}…\nHome`
  // The empty line isn't counted. Seven words in half a minute make 14 a minute, and one of three
  // lines is a repeat.
  expect(assessTranscriptQuality({ text, sampleSeconds: 30 })).toEqual({
    speechKind: 'speech',
    repetitionRatio: 1 / 3,
    wordsPerMinute: 14,
    lineCount: 3,
    uniqueLineCount: 2,
  })
})

test('only whole numbers are counting', () => {
  // Punctuation may stand before or after the digits but not between them, which rules out `1.5`.
  expect(['12', '12,', '...7!', '1.5', '1st', '-3', 'two', '?'].filter(isNumericToken)).toEqual([
    '12',
    '12,',
    '...7!',
  ])
})

test('transcripts from before there were verdicts are trusted', () => {
  const kinds = [null, 'lyrics', 'speech', 'empty', 'hallucinated', 'background'] as const
  expect(kinds.filter(isTranscriptTrusted)).toEqual([null, 'lyrics', 'speech'])
})
