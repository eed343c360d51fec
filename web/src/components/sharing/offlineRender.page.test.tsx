/*
 * Renders generated tones through `renderWithEffects` and checks the samples that come out. The
 * helpers stand in for the server's file and for the encoder: `soundIn` hands out ranges of a
 * buffer, and `render` gives back plain samples, so pieces can be measured and compared directly.
 * It needs a browser's Web Audio, as the buffers and the reference rendering are real ones.
 */
import { expect, test } from 'vitest'
import { buildEffectChain } from '../../data/effects/effectChain.ts'
import { type EffectSettings, FLAT_EFFECTS } from '../../data/effects/effectSettings.ts'
import { renderWithEffects, type Sound } from './offlineRender.ts'

const RATE = 48_000

/** A tone that gets louder and softer. */
function swelling(seconds: number, loudest = 0.5) {
  // Lengths are in frames: one second is 48,000 of them. The cosine starts at 1, so the tone comes
  // close to `loudest` within its first few dozen frames.
  const file = new AudioBuffer({ length: seconds * RATE, numberOfChannels: 1, sampleRate: RATE })
  const samples = Float32Array.from(
    { length: file.length },
    (_, at) => loudest * Math.sin(at / 20) * Math.cos(at / RATE),
  )
  file.copyToChannel(samples, 0)
  return file
}

/** All of a file, as the server gives it out. */
const soundIn = (file: AudioBuffer): Sound => ({
  first: 0,
  end: Number.POSITIVE_INFINITY,
  read: async (first, end) => {
    // `slice` ends at the last sample even when `end` lies beyond it, and it copies, so the source
    // stays as it was.
    const samples = file.getChannelData(0).slice(first, end)
    const part = new AudioBuffer({ length: samples.length, numberOfChannels: 1, sampleRate: RATE })
    part.copyToChannel(samples, 0)
    return part
  },
})

/**
 * Settings that aren't given stay flat. The callback takes just the asked frames out of a rendered
 * buffer, which may hold more than belongs to the piece.
 */
const render = (file: AudioBuffer, settings: Partial<EffectSettings>) =>
  renderWithEffects(soundIn(file), { ...FLAT_EFFECTS, ...settings }, async ({ file, first, frames }) =>
    file.getChannelData(0).subarray(first, first + frames),
  )

const lengthOf = (pieces: readonly Float32Array[]) => pieces.reduce((sum, { length }) => sum + length, 0)
/**
 * Looks at positive samples alone, which is enough for a tone that swings equally far both ways.
 */
const peakOf = (pieces: readonly Float32Array[]) =>
  Math.max(...pieces.map((piece) => piece.reduce((peak, sample) => Math.max(peak, sample), 0)))

test('a long track sounds as if one thread had worked on it from beginning to end', async () => {
  // A slow release and a long reverb both carry sound over from earlier audio, so a piece that
  // began without what went before would differ at its seam.
  const settings: EffectSettings = {
    ...FLAT_EFFECTS,
    bypass: false,
    compEnabled: true,
    compThreshold: -40,
    compRelease: 1,
    reverbEnabled: true,
    reverbPresetId: 'hall',
  }
  const sound = swelling(66)
  const pieces = await render(sound, settings)
  // With a single piece there would be no seam, and the comparison below would prove nothing.
  expect(pieces.length).toBeGreaterThan(1)

  // As long as all pieces together, so the reverb's tail after the 66 seconds is compared too.
  const context = new OfflineAudioContext(1, lengthOf(pieces), RATE)
  const source = new AudioBufferSourceNode(context, { buffer: sound })
  buildEffectChain(source, settings).master.connect(context.destination)
  source.start()
  const whole = (await context.startRendering()).getChannelData(0)

  // Runs on across the pieces, so a frame lost or doubled at a seam shifts all that follows and
  // shows up as a difference.
  let at = 0
  let difference = 0
  for (const piece of pieces) {
    for (const sample of piece) difference = Math.max(difference, Math.abs(sample - (whole[at++] ?? 0)))
  }
  // Less than the file's 16 bits can tell.
  expect(difference).toBeLessThan(2 ** -15)
})

test('a room goes on after the end, unless nothing of it is heard', async () => {
  const room = { reverbEnabled: true, reverbPresetId: 'room' }
  const lengths = await Promise.all(
    [
      { ...room, reverbMix: 30 },
      { ...room, reverbMix: 0 },
    ].map(async (settings) => lengthOf(await render(swelling(1), settings))),
  )
  // One second of tone and 0.6 s of tail make 76,800 frames; with the mix at 0 it stays at 48,000.
  expect(lengths).toEqual([1.6 * RATE, RATE])
})

// A peak of 0.5 is brought to 1 dB below full scale, about 0.89. For 0.1 that would take some 19
// dB, but the expected gain ends at 12 dB, which gives about 0.4.
test.each([
  [0.5, 10 ** (-1 / 20)],
  [0.1, 0.1 * 10 ** (12 / 20)],
])('what peaks at %f is raised to %f, by one gain throughout', async (loudest, peak) => {
  // One decimal digit means within 0.05, close enough to tell the two expected peaks apart.
  expect(peakOf(await render(swelling(2, loudest), { normalizeEnabled: true }))).toBeCloseTo(peak, 1)
})
