/*
 * Checks that a narrow sound shows in one band only, and what the meter reads at its limits.
 */
import { expect, test } from 'vitest'
import { EQ_FREQUENCIES } from './eqBands.ts'
import { bandLevels, meterLevel, meterText } from './levels.ts'

test.each([48_000, 16_000])('a sound is in its own band, at %i Hz', (sampleRate) => {
  const spectrum = new Uint8Array(2048)
  // 2048 values reach up to half the sample rate, so they lie a 4096th of it apart.
  const hzApart = sampleRate / 4096
  spectrum.fill(255, 950 / hzApart, 1050 / hzApart)
  const loudest = bandLevels(spectrum, hzApart).flatMap((level, band) =>
    level > 0 ? [EQ_FREQUENCIES[band]] : [],
  )
  expect(loudest).toEqual([1000])
})

test.each([
  [1, '0 dB'],
  [2, '0 dB'],
  [0.5, '-6 dB'],
  [0, '−∞'],
])('a peak of %d reads %s', (peak, text) => {
  expect(meterText(meterLevel(peak))).toBe(text)
})
