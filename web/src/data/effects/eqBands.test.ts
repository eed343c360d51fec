/*
 * Checks the widths and edges derived from the band frequencies, and how stored gains move to
 * today's bands.
 */
import { expect, test } from 'vitest'
import { DEFAULT_GAINS, EQ_FREQUENCIES, eqBandEdges, eqBandQs, migrateStoredGains } from './eqBands.ts'

test('a band is as narrow as its neighbours are near, and they meet halfway in pitch', () => {
  const qs = Object.fromEntries(EQ_FREQUENCIES.map((hz, band) => [hz, eqBandQs[band]]))
  const near = (q: number) => expect.closeTo(q, 3)
  expect(qs).toMatchObject({ 60: near(3.845), 100: near(4.472), 1600: near(2.871), 12000: near(4.83) })
  expect(eqBandEdges).toHaveLength(24)
  // The lower outer edge uses an imagined band at 60² / 80 = 45 Hz: √(45 · 60) is about 52. Edge
  // 15 is √(1600 · 2500) = 2000.
  expect([eqBandEdges[0], eqBandEdges[15]]).toEqual([expect.closeTo(52, 1), expect.closeTo(2000, 6)])
  expect(eqBandEdges[23]).toBeGreaterThan(13_000)
})

test('gains stored for the earlier bands stay at their frequencies; those for no known bands are forgotten', () => {
  const earlier = Array.from({ length: 18 }, (_, band) => band - 9)
  expect(migrateStoredGains(earlier)).toEqual([
    -9, -8, -7, -6, -5, -4, -3, -2, -1, 0, 1, 2, 3, 4, 5, 6, 0, 0, 7, 0, 0, 8, 0,
  ])
  // Limited, read from text, or 0 where there is no number; -2.5 rounds up to -2.
  const odd = [12, -25, '4', 'x', -2.5, null]
  expect(migrateStoredGains([...odd, ...Array(17).fill(0)]).slice(0, 6)).toEqual([10, -20, 4, 0, -2, 0])
  // Twenty gains fit neither set of bands.
  expect(migrateStoredGains(Array(20).fill(3))).toEqual(DEFAULT_GAINS)
})
