/*
 * Renders tones through the real effect chain in an offline audio context and measures how loud
 * they come out. Most tests compare two renderings, so that only the change made by a setting
 * counts. The expected figures come from the settings themselves or, for the pass filters, from
 * the curve in `passFilterDb`. The last test needs no audio and checks the normaliser's arithmetic
 * alone.
 */
import { expect, test } from 'vitest'
import { dbToGain, gainToDb } from './decibels.ts'
import { buildEffectChain, normalizingGain } from './effectChain.ts'
import { type EffectSettings, FLAT_EFFECTS } from './effectSettings.ts'
import { EQ_FREQUENCIES } from './eqBands.ts'
import { passFilterDb } from './eqFilterCurve.ts'

const RATE = 48_000

/** What comes out in one second for a tone of the given length. */
async function hear(settings: Partial<EffectSettings>, hz: number, db = -20, seconds = 1) {
  const context = new OfflineAudioContext(1, RATE, RATE)
  const tone = new OscillatorNode(context, { frequency: hz })
  // A sine's RMS is its peak divided by √2, so this factor makes `db` the RMS level that
  // `loudness` measures.
  const volume = new GainNode(context, { gain: dbToGain(db) * Math.SQRT2 })
  tone.connect(volume)
  buildEffectChain(volume, { ...FLAT_EFFECTS, ...settings }).master.connect(context.destination)
  tone.start()
  tone.stop(seconds)
  return (await context.startRendering()).getChannelData(0)
}

/** Between two moments, in dB. */
function loudness(samples: Float32Array, from = 0.5, to = 1) {
  // By default the first half second is left out, which gives filters and compressor time to
  // settle.
  const part = samples.subarray(from * RATE, to * RATE)
  return gainToDb(Math.sqrt(part.reduce((sum, sample) => sum + sample ** 2, 0) / part.length))
}

/**
 * Gains are given by frequency and put into band order. A frequency that isn't in `EQ_FREQUENCIES`
 * is dropped without an error.
 */
const equalizer = (gains: Record<number, number>, filters: Partial<EffectSettings> = {}) => ({
  bypass: false,
  gains: EQ_FREQUENCIES.map((hz) => gains[hz] ?? 0),
  hpfFreq: 20,
  lpfFreq: 20_000,
  ...filters,
})

// The air shelf has no setting: it comes on with `bypass: false`. Its full cut is 10 dB, and a
// shelf reaches half of that at its own frequency, hence -5.
test.each([
  ['a band at its middle', equalizer({ 1000: 6 }), 1000, 6],
  ['a band an octave away', equalizer({ 1000: 10 }), 2000, 0.3],
  ['the air shelf', equalizer({}), 12_000, -5],
  ['a high-pass', equalizer({}, { hpfFreq: 200 }), 100, passFilterDb('highpass', 200, 100)],
  ['a low-pass', equalizer({}, { lpfFreq: 2000 }), 4000, passFilterDb('lowpass', 2000, 4000)],
  ['the output', { masterDb: -7 }, 1000, -7],
])('%s changes the sound as its number says', async (_effect, settings, hz, change) => {
  const difference = loudness(await hear(settings, hz)) - loudness(await hear({}, hz))
  expect(Math.abs(difference - change)).toBeLessThan(0.5)
})

test.each([60, 1000, 10_000])(
  'with everything off, %i Hz comes out as it went in, also when it’s loud',
  async (hz) => {
    // A level of 6 dB means peaks near 2.8, beyond full scale. The rendered floats aren't clipped,
    // so a change here would come from the chain.
    for (const level of [-40, 6]) expect(loudness(await hear({}, hz, level))).toBeCloseTo(level, 0)
  },
)

test('above its threshold the compressor lets a quarter of each dB through, below it all', async () => {
  const rise = async (from: number, to: number) => {
    const settings = { compEnabled: true, compThreshold: -60, compRatio: 4 }
    return loudness(await hear(settings, 1000, to)) - loudness(await hear(settings, 1000, from))
  }
  // 12 dB more going in, divided by the ratio of 4, gives 3. Both levels lie above the 30 dB knee,
  // which ends at -30; within it the ratio would not yet be full.
  expect(await rise(-20, -8)).toBeCloseTo(3, 0)
  expect(await rise(-80, -70)).toBeCloseTo(10, 0)
})

test('a room goes on after the sound, each as long as it is large', async () => {
  // The tone stops at 0.3 s and listening starts at 0.9 s, so only the reverb can still sound.
  const tail = async (reverbPresetId: string) =>
    loudness(await hear({ reverbEnabled: true, reverbMix: 50, reverbPresetId }, 1000, -20, 0.3), 0.9)
  const [none, room, cathedral] = [
    loudness(await hear({}, 1000, -20, 0.3), 0.9),
    await tail('room'),
    await tail('cathedral'),
  ]
  expect(none).toBe(-100)
  expect(room).toBeLessThan(cathedral - 20)
  expect(cathedral).toBeGreaterThan(-60)
})

// Peaks are brought to -1 dB: -6 needs 5, -20 would need 19 but stops at 12, and -0.5 is already
// above. -110 dB lies below `SILENCE` and keeps a gain of 1.
test.each([
  [-6, 5],
  [-20, 12],
  [-0.5, 0],
  [-110, 0],
])('a peak of %i dB is raised by %i dB', (peak, raise) => {
  expect(gainToDb(normalizingGain(dbToGain(peak)))).toBeCloseTo(raise)
})
