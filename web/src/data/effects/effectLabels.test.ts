/*
 * Checks the short labels for frequencies, levels, compressor times and ratios, including the
 * change from ms to s.
 */
import { expect, test } from 'vitest'
import { formatCompTime, formatDb, formatFrequency, formatRatio } from './effectLabels.ts'

test.each([
  [formatFrequency, { 60: '60', 999.6: '1000', 1000: '1k', 1250: '1.25k', 12000: '12k' }],
  [formatDb, { 0: '0 dB', 3: '+3 dB', [-6]: '-6 dB' }],
  [formatCompTime, { 0.003: '3 ms', 0.25: '250 ms', 1: '1.00 s' }],
  [formatRatio, { 4: '4:1', 2.5: '2.5:1' }],
])('%o is short and has its unit', (format, labels) => {
  // Object keys are text, so each is turned back into a number before it's formatted.
  for (const [value, label] of Object.entries(labels)) expect(format(Number(value))).toBe(label)
})
