import { expect, test } from 'vitest'
import { levelOf, METER_SEGMENTS, meterSegmentColor, PeakMeter } from './meter.ts'

test.each([
  [0, ''],
  [0.5, 'green green green green green green green'],
  [0.86, `${'green '.repeat(10)}orange orange`],
  [1, `${'green '.repeat(10)}orange orange red red`],
])('a level of %d lights as much of the meter as it should', (level, lit) => {
  const colors = Array.from({ length: METER_SEGMENTS }, (_, index) => meterSegmentColor(level, index))
  expect(colors.filter((color) => color !== 'off').join(' ')).toBe(lit)
})

test('ordinary speech lights half of the meter, and a quiet room none of it', () => {
  const lit = (peak: number) => Math.floor(METER_SEGMENTS * levelOf(new Float32Array([0, -peak])))
  expect([lit(0.03), lit(0.001)]).toEqual([6, 0])
})

test('a peak shows at once and falls slowly; what clips is the highest', () => {
  const meter = new PeakMeter()
  meter.store(levelOf(new Float32Array([0.1, -1.5])))
  meter.store(0.1)
  expect(meter.read()).toBe(1)
  expect(meter.read()).toBeCloseTo(0.82)
  meter.store(0.9)
  expect(meter.read()).toBe(0.9)
})
