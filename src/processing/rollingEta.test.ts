/*
 * Feeds observed takes to a fresh RollingEta and checks the whole seconds it estimates for the
 * takes left, or null where it has nothing to reckon with.
 */
import { expect, test } from 'vitest'
import { RollingEta } from './rollingEta.ts'

/** The first take of a run. */
const LOADING: [number, number] = [60_000, 10]

// From the second take on, LOADING is forgotten. The 36 comes from 100 ms a unit and 3000 ms a
// take: 2 × 3000 + 300 × 100 ms. In the last two rows the slope is held at 0 and at the average.
test.each<[string, [number, number][], number[], number | null]>([
  ['nothing to go by', [], [10], null],
  ['what took no time', [[0, 10]], [10], null],
  ['nothing left', [[1000, 10]], [], null],
  ['one take', [[1000, 10]], [20, 30], 5],
  ['one more, without the time that the models took to load', [LOADING, [1000, 10]], [20, 30], 5],
  ['takes of one length', [LOADING, [1000, 10], [3000, 10]], [20], 4],
  [
    'three seconds a take and a tenth of its length',
    [LOADING, [4000, 10], [5000, 20], [6000, 30]],
    [100, 200],
    36,
  ],
  ['the short one took longest', [LOADING, [9000, 10], [3000, 50]], [100, 100], 12],
  ['the long one took far longer', [LOADING, [100, 10], [2900, 20]], [100], 10],
])('an estimate after %s', (_, observed, left, seconds) => {
  const eta = new RollingEta()
  for (const [wallMs, amount] of observed) eta.observe(wallMs, amount)
  expect(eta.estimate(left)).toBe(seconds)
})
