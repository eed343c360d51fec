/*
 * Checks that generated reverbs are repeatable, differ between the sides, peak at full level and
 * last as long as their preset says.
 */
import { expect, test } from 'vitest'
import { generateImpulseSamples } from './reverbImpulse.ts'
import { getReverbPreset } from './reverbPresets.ts'

const impulse = (id: string, rate = 48_000) => generateImpulseSamples(rate, getReverbPreset(id))
const energy = (samples: Float32Array) => samples.reduce((sum, sample) => sum + sample ** 2, 0)
const isSame = (one: Float32Array, other: Float32Array) => one.every((sample, at) => sample === other[at])

test.each(['room', 'shimmer'])('a %s dies away, as loud as it can be, the same each time', (id) => {
  const { left, right } = impulse(id)
  expect(isSame(impulse(id).left, left)).toBe(true)
  expect(isSame(left, right)).toBe(false)
  // Both sides are divided by the one loudest sample, so exactly 1 is reached on at least one of
  // them.
  expect([...left, ...right].reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0)).toBe(1)
  expect(energy(left.subarray(left.length * 0.9)) / energy(left)).toBeLessThan(1e-4)
})

// 1.1 · 48000 comes out just above 52800 in floating point, and rounding up makes it 52801; the
// hall gains a sample the same way.
test.each([
  ['chamber', 48_000, 52_801],
  ['hall', 44_100, 97_021],
  ['ambience', 48_000, 14_400],
])('%s at %i Hz lasts %i samples', (id, rate, length) => {
  const { left, right } = impulse(id, rate)
  expect([left.length, right.length]).toEqual([length, length])
})

test('a cloud rises from nothing, a room answers at once', () => {
  // A swell starts at a factor of 0, while without one the factor is 1 from the first sample.
  expect(impulse('cloud').left[0]).toBe(0)
  expect(impulse('room').left[0]).not.toBe(0)
})
