/*
 * Covers what surrounds the model without asking one: the prompt, the reading of an answer, the
 * hash of what is read and the choice of examples.
 */
import { expect, test } from 'vitest'
import { buildLyricJudgeRequest, judgedTextHash, parseLyricJudgeReply } from './lyricJudge.ts'
import { lyricSignals } from './lyricSignals.ts'
import { pickExamples } from './pickExamples.ts'

test('the model is shown what the user decided, then the note', () => {
  expect(buildLyricJudgeRequest('la', []).userPrompt).toBe('Text:\n"""\nla\n"""\nWhat is it?')
  // The trailing break makes this 61 lines, the last one empty, of which 40 are kept.
  const { userPrompt, text } = buildLyricJudgeRequest(`${'la\n'.repeat(60)}`, [
    { text: 'down by\nthe river', verdict: 'lyrics' },
    { text: 'x'.repeat(500), verdict: 'not' },
  ])
  expect(text).toBe(Array(40).fill('la').join('\n'))
  // Splitting at the excerpt gives exactly two pieces only if the note occurs once in the prompt.
  expect(userPrompt.split(text)).toEqual([
    `This person has already decided about some of their notes:
---
down by
the river
--- they said: lyrics
---
${'x'.repeat(400)}
--- they said: not lyrics

Text:
"""
`,
    '\n"""\nWhat is it?',
  ])
})

// An answer has to be one of the offered kinds word for word, so plain "lyrics" means nothing. The
// last row is an answer cut off halfway, which isn't valid JSON.
test.each([
  ['{"kind":"song lyrics"}', 'lyrics'],
  ['{"kind":"poem"}', 'poem'],
  ['{"kind":"notes or prose"}', 'not'],
  ['{"kind":"other"}', 'not'],
  ['{"kind":"lyrics"}', null],
  ['{}', null],
  ['null', null],
  ['{"kind":"po', null],
])('the answer %s means %s', (raw, verdict) => {
  expect(parseLyricJudgeReply(raw)).toBe(verdict)
})

test('only what the model reads makes a note due again', () => {
  // One line more than the model reads: changing the last leaves the hash alone, changing the
  // first doesn't.
  const note = Array.from({ length: 41 }, (_, at) => `line ${at}`)
  const hash = judgedTextHash(note.join('\n'))
  expect(hash).toMatch(/^[0-9a-f]{16}$/)
  expect(judgedTextHash([...note.slice(0, 40), 'another'].join('\n'))).toBe(hash)
  expect(judgedTextHash(['another', ...note.slice(1)].join('\n'))).not.toBe(hash)
  expect(judgedTextHash('a'.repeat(2501))).toBe(judgedTextHash('a'.repeat(2500)))
})

test('the two closest notes of each verdict are shown, the closest first and the latest of equal ones', () => {
  const example = (verdict: 'lyrics' | 'not', text: string) => ({
    verdict,
    text,
    signals: lyricSignals(text),
  })
  const song = 'I walked along the river\nYou were there beside me'
  const list = '- milk\n- eggs'
  const picked = [
    example('lyrics', list),
    example('not', `${list}\n- 12 of the best`),
    example('lyrics', song),
    example('not', list.toUpperCase()),
    example('lyrics', song.toUpperCase()),
  ]
  // Lyrics come before the others, two of each. The list that was called lyrics is the least like
  // the song of its three and falls away.
  expect(pickExamples(song, picked)).toEqual([picked[2], picked[4], picked[1], picked[3]])
  expect(pickExamples(song, [])).toEqual([])
})
