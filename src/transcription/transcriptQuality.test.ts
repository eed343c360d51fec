import { expect, test } from 'vitest'
import {
  assessTranscriptQuality,
  type HeardText,
  isNumericToken,
  isTranscriptTrusted,
} from './transcriptQuality.ts'

const times = (count: number, line: string) => Array.from({ length: count }, () => line)
const words = (count: number) => Array.from({ length: count }, (_, index) => `word${index}`).join(' ')
const river = 'Down the river'
const variants = [`And ${river}`, `${river} again`, `${river} we go`]
const verses = ['I walked out', 'The lamp is low', 'My coat is wet', 'Nobody calls', 'Somewhere a dog barks']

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
  const heard = { text: lines.join('\r\n'), sampleSeconds: 0, ...facts }
  expect(assessTranscriptQuality(heard).speechKind).toBe(kind)
})

test('the measures count lines as the same whatever their case and end', () => {
  const text = `${river}\n\n${river.toUpperCase()}…\nHome`
  expect(assessTranscriptQuality({ text, sampleSeconds: 30 })).toEqual({
    speechKind: 'speech',
    repetitionRatio: 1 / 3,
    wordsPerMinute: 14,
    lineCount: 3,
    uniqueLineCount: 2,
  })
})

test('only whole numbers are counting', () => {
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
