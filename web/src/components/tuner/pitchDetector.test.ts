/*
 * Tries detectPitch on single windows built from sines: how exact it is, whether a weak lowest
 * tone misleads it, and which sounds must give null.
 */
import { expect, test } from 'vitest'
import { mulberry32 } from '../../data/effects/reverbImpulse.ts'
import { centsOff } from './cents.ts'
import { detectPitch } from './pitchDetector.ts'

/** A window of a sound whose tones, from the lowest, are so strong. */
const tones = (hz: number, strengths = [0.3], sampleRate = 48_000) =>
  Float32Array.from({ length: 4096 }, (_, at) =>
    strengths.reduce(
      (sum, strength, above) => sum + strength * Math.sin((2 * Math.PI * hz * (above + 1) * at) / sampleRate),
      0,
    ),
  )

test.each([44_100, 48_000, 96_000])(
  'every note of the strings is read to a hundredth of a cent, at %i Hz',
  (sampleRate) => {
    let worst = 0
    for (let hz = 62; hz < 415; hz *= 2 ** (1 / 12)) {
      const heard = detectPitch(tones(hz, [0.3], sampleRate), sampleRate)
      // A note that isn't heard counts as infinitely far off, so a null anywhere in the sweep
      // fails the test.
      worst = Math.max(worst, heard ? Math.abs(centsOff(heard.frequency, hz)) : Number.POSITIVE_INFINITY)
    }
    expect(worst).toBeLessThan(0.01)
  },
)

test.each([
  ['whose lowest tone is missing', [0, 0.2, 0.2, 0.1]],
  ['with little else than its own tone', [0.2, 0.02]],
])('a low E %s is a low E', (_, strengths) => {
  // One decimal allows 0.05 Hz, about a cent at this pitch.
  expect(detectPitch(tones(82.41, strengths), 48_000)?.frequency).toBeCloseTo(82.41, 1)
})

/**
 * Seeded, so the hiss is the same on every run.
 */
const hiss = mulberry32(1)

test.each([
  ['nothing', new Float32Array(4096)],
  ['a tone that is too quiet', tones(110, [0.004])],
  ['hiss', new Float32Array(4096).map(() => hiss() - 0.5)],
  ['the A of a ukulele', tones(440, [0.2, 0.1, 0.05])],
  ['the hum of the mains', tones(50)],
  ['too short a sound', tones(110).subarray(0, 229)],
])('%s is no note', (_, samples) => {
  // Some cases lie just past a limit: a strength of 0.004 has an RMS of about 0.0028, under 0.003,
  // and half of 229 samples is a lag of 114, no more than the shortest one allowed.
  expect(detectPitch(samples, 48_000)).toBeNull()
})
