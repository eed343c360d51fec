/*
 * Checks the pass filters' response in dB and the lines drawn from it over the sliders.
 */
import { expect, test } from 'vitest'
import { EQ_FREQUENCIES } from './eqBands.ts'
import {
  filterCurve,
  frequencyAtCut,
  frequencyToX,
  PASS_FILTER_RESONANCE,
  passFilterDb,
} from './eqFilterCurve.ts'

/**
 * Bands stand 30 apart from 15 on, so 23 of them fill the width of 690. At a height of 120, 0 dB
 * lies at 40.
 */
const CENTERS = EQ_FREQUENCIES.map((_, band) => 15 + band * 30)
const curve = (kind: 'highpass' | 'lowpass', hz: number) => filterCurve(kind, hz, CENTERS, 690, 120)

test.each(['highpass', 'lowpass'] as const)(
  'a %s lifts its edge a little, and takes 11 dB an octave further',
  (kind) => {
    const cut = kind === 'highpass' ? 0.5 : 2
    expect(passFilterDb(kind, 1000, 1000)).toBeCloseTo(PASS_FILTER_RESONANCE)
    expect(passFilterDb(kind, 1000, 1000 * cut)).toBeCloseTo(-10.9, 1)
    // Thirty octaves out the magnitude is held at 1e-6, which is -120 dB, so the logarithm stays
    // finite.
    expect(passFilterDb(kind, 1000, 1000 * cut ** 30)).toBe(-120)
    expect(passFilterDb(kind, 1000, frequencyAtCut(kind, 1000, -20))).toBeCloseTo(-20)
  },
)

test('a frequency lies between its bands as it does in pitch, also beyond the last', () => {
  expect(frequencyToX(80, CENTERS)).toBe(45)
  expect(frequencyToX(2000, CENTERS)).toBeCloseTo(450)
  // 14400 is as far above 12000 in pitch as that is above 10000, hence one more spacing: 675 + 30.
  expect(frequencyToX(14_400, CENTERS)).toBeCloseTo(705)
  expect(frequencyToX(50, CENTERS)).toBeLessThan(15)
})

test('a curve leaves the middle line where its filter begins', () => {
  expect(curve('highpass', 80)?.line).toMatch(/ L45 40$/)
  expect(curve('lowpass', 10_000)?.area).toMatch(/^M\S+ \S+ L.+ L645 40 L645 120 L\S+ 120 Z$/)
  expect([curve('highpass', 20), curve('lowpass', 20_000)]).toEqual([null, null])
})
