/*
 * Checks how repeated lines and phrases are found, scored and turned into a likely refrain with a
 * confidence. Most tests go through a helper that makes a transcript from a list of lines, with
 * evenly spaced times if asked. The expected scores sit right at the limits, so a small change to
 * a weight shows up here.
 */
import { expect, test } from 'vitest'
import { analyzeTranscriptRepetition } from './refrain.ts'
import { normalizeForRepetition } from './sungWords.ts'

const HOOK = 'Turn the radio down'
/**
 * These share no two words in a row, so in most tests only the hook repeats.
 */
const verse = (line: number) =>
  ['I left a lantern burning', 'Nobody calls tonight', 'My coat is wet', 'Somewhere dogs are barking'][
    line
  ] ?? ''

const analyze = (
  lines: readonly string[],
  secondsBetween = 0,
  speechKind: 'lyrics' | 'speech' | null = null,
) =>
  analyzeTranscriptRepetition({
    text: lines.join('\n'),
    segments: secondsBetween > 0 ? lines.map((text, line) => ({ t: line * secondsBetween, text })) : [],
    speechKind,
  })

test('a chorus comes back after something else; a line the model got stuck on does not', () => {
  const song = analyze([verse(0), HOOK, verse(1), `${HOOK}!`, verse(2)])
  expect(song.likelyRefrain).toMatchObject({ displayText: HOOK, recurrenceGroups: 2, score: 5 })
  expect(song.confidence).toBe('high')

  // Four in a row are one group, and a refrain needs two.
  const stuck = analyze([verse(0), HOOK, HOOK, HOOK, HOOK, verse(1)])
  expect(stuck.repeatedLines).toMatchObject([{ occurrenceCount: 4, recurrenceGroups: 1 }])
  expect(stuck).toMatchObject({ likelyRefrain: null, confidence: 'low' })
})

test.each<[string, string[], string | null, string]>([
  ['vocables', ['Yeah yeah oh', verse(0), 'Yeah yeah oh', verse(1)], null, 'low'],
  ['counting in', ['1 2 3 4', verse(0), '1 2 3 4', verse(1)], null, 'low'],
  [
    'a phrase within longer lines',
    [`${HOOK} low`, verse(0), `${HOOK} again`],
    'turn the radio down',
    'medium',
  ],
  ['what people say in any talk', ['And I think so', verse(0), 'And I think so'], 'and i think so', 'medium'],
  [
    'mostly vocables',
    ['Oh oh oh love', verse(0), 'Oh oh oh love', verse(1), 'Oh oh oh love'],
    'oh oh oh love',
    'medium',
  ],
  ['one word', ['Stay', verse(0), 'Stay', verse(1), 'Stay', verse(2), 'Stay'], 'stay', 'medium'],
  ['nothing', ['', '♪', 'Thank you for watching!'], null, 'low'],
])('%s as a refrain', (_, lines, refrain, confidence) => {
  const analysis = analyze(lines)
  expect(analysis.likelyRefrain?.normalizedText ?? null).toBe(refrain)
  expect(analysis.confidence).toBe(confidence)
})

test('a hook has to be sung', () => {
  const lines = [HOOK, verse(0), HOOK, verse(1), HOOK]
  // Without a kind, a take counts as lyrics too.
  expect(analyze(lines, 0, 'lyrics').confidence).toBe('high')
  expect(analyze(lines, 0, 'speech').confidence).toBe('medium')
})

test('times count only when each line has its own', () => {
  const lines = [verse(0), HOOK, verse(1), '♪', HOOK]
  const untimed = { firstSeconds: null, spreadSeconds: null, score: 5 }
  // Counted, 10 and 40 would be 30 seconds apart and earn the bonus, so a score of 5 shows that
  // they weren't.
  expect(analyze(lines, 10).likelyRefrain).toMatchObject(untimed)
  const timed = lines.filter((line) => line !== '♪')
  // The bonus starts above 20 seconds, so 10 to 30 just misses it and 11 to 33 gets it.
  expect(analyze(timed, 10).likelyRefrain).toMatchObject({ firstSeconds: 10, spreadSeconds: 20, score: 5 })
  // A blank line has none to take.
  expect(analyze(timed.toSpliced(1, 0, ''), 10).likelyRefrain).toMatchObject({ firstSeconds: 20 })
  expect(analyze(timed, 11).likelyRefrain).toMatchObject({ firstSeconds: 11, spreadSeconds: 22, score: 5.5 })
})

test('phrases stay within their sentence, and the parts of a longer one are left out unless sung elsewhere', () => {
  const phrases = (...lines: string[]) =>
    analyze(lines).repeatedPhrases.map(({ normalizedText }) => normalizedText)
  // "home stay" runs across a full stop in the first line, so it's found only once.
  expect(phrases('Go home. Stay here', 'Go home stay here')).toEqual(['go home', 'stay here'])
  expect(phrases('we run the river home', 'so we run the river down')).toEqual(['we run the river'])
  // Sung three times against two, "the river" stands on its own and scores higher, about 1.29 to
  // 1.
  expect(phrases('we run the river home', 'so we run the river down', 'beside the river')).toEqual([
    'the river',
    'we run the river',
  ])
})

test.each([
  ['‘Don’t’ stop — ’CAUSE it’s 2am!', "don't stop cause it's 2am"],
  ['Ｆull  width… (applause)', 'full width'],
  ['फूलों की घाटी', 'फूलों की घाटी'],
  ['Oh yeah ❤️ 1️⃣', 'oh yeah 1'],
])('%j is compared as %j', (text, compared) => {
  expect(normalizeForRepetition(text)).toBe(compared)
})
