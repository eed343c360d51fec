/*
 * Holds the bulk search between two sets of texts against comparing each pair alone.
 */
import { expect, test } from 'vitest'
import { makeSungTakes } from '../../bench/sungTakes.ts'
import { compareLines, DEFAULT_LINE_MATCHING, prepareLines } from './compareLines.ts'
import { scoreLinesBetween } from './linesBetween.ts'

test('all pairs of two sets score as each pair does alone', () => {
  const prepared = makeSungTakes(60).map((lines) => prepareLines(lines.join('\n'), null))
  const [texts, others] = [prepared.slice(0, 25), prepared.slice(25)]
  const alone = texts.flatMap((one, text) =>
    others.flatMap((two, other) => {
      const { best, ...score } = compareLines(one, two)
      // Pairs without a match are left out, as the bulk search does. The nested loops already give
      // its order: by text, then by other.
      return score.matches > 0 ? [{ text, other, score }] : []
    }),
  )
  expect(alone.length).toBeGreaterThan(20)
  expect(scoreLinesBetween(texts, others, DEFAULT_LINE_MATCHING)).toEqual(alone)
})
