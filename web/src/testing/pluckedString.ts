import { mulberry32 } from '../data/effects/reverbImpulse.ts'

const RATE = 48_000
const PARTIALS = 16
/** Stiff as it is, a string's higher tones are a little too high. */
const STIFFNESS = 0.00008
/** A small microphone hears less and less below it. */
const MICROPHONE_HZ = 180

/**
 * A string that is struck and left to ring, as a laptop hears it: first the finger's noise and the body's thud, a pitch
 * that sinks a little, high tones that fade first. What lasts is the octave.
 */
export function pluckedString(hz: number, seconds: number) {
  const random = mulberry32(Math.round(hz))
  const sound = new Float32Array(seconds * RATE)
  for (let partial = 1; partial <= PARTIALS; partial++) {
    const partialHz = partial * hz * Math.sqrt((1 + STIFFNESS * partial ** 2) / (1 + STIFFNESS))
    const strength = Math.sin(partial * 0.4) / partial / (1 + (MICROPHONE_HZ / partialHz) ** 2)
    const fading = (0.7 + partialHz / 500) * (partial % 2 ? 2 : 1)
    let angle = random()
    for (let at = 0; at < sound.length; at++) {
      const time = at / RATE
      angle += (2 * Math.PI * partialHz * (1 + 0.003 * Math.exp(-time / 0.12))) / RATE
      sound[at] = (sound[at] ?? 0) + strength * Math.exp(-fading * time) * Math.sin(angle)
    }
  }
  return sound.map((ringing, at) => {
    const time = at / RATE
    const finger = 0.4 * Math.exp(-time / 0.008) * (random() - 0.5)
    const thud = 0.1 * Math.exp(-time / 0.03) * Math.sin(660 * time)
    return ringing + finger + thud
  })
}

/** What the tuner gets of it, 20 times a second. */
export const windowsOf = (sound: Float32Array) =>
  Array.from({ length: Math.floor((sound.length - 4096) / 2400) }, (_, at) =>
    sound.subarray(at * 2400, at * 2400 + 4096),
  )
