/*
 * Feeds made-up string sounds to a NoteKeeper, window by window, and checks in which octave the
 * notes are named. The keeper carries power and note from one window to the next, so each sound
 * gets a new keeper and its windows go in order.
 */
import { expect, test } from 'vitest'
import { pluckedString, windowsOf } from '../../testing/pluckedString.ts'
import { centsOff } from './cents.ts'
import { NoteKeeper } from './noteKeeper.ts'

const RATE = 48_000
const [D2, E2, G2, A2, D3, G3, A3, D4] = [73.42, 82.41, 98, 110, 146.83, 196, 220, 293.66]

/** By how many octaves the notes that are heard from then on are off this one; without those that aren't told. */
function octavesOff(sound: Float32Array, hz: number, seconds = 0) {
  const notes = new NoteKeeper()
  const heard = windowsOf(sound).map((window) => notes.hear(window, RATE))
  // Counts 20 windows to the second, so 0.5 skips the first ten.
  const later = heard.slice(seconds * 20).flatMap((note) => note ?? [])
  expect(later.length).toBeGreaterThan(20)
  // An octave too high gives 1200 / 100 / 12 = 1, a half tone 1/12. The Set also turns the −0 of a
  // slightly flat note into 0, which toEqual would tell apart.
  return [...new Set(later.map((note) => Math.round(centsOff(note, hz) / 100) / 12))]
}

test('a low E that is plucked twice stays a low E while it fades', () => {
  const sound = pluckedString(E2, 3)
  const twice = new Float32Array(2 * sound.length)
  twice.set(sound)
  twice.set(sound, sound.length)
  expect(octavesOff(twice, E2)).toEqual([0])
})

test.each([
  [D2, D3],
  [G2, G3],
  [A2, A3],
  [D3, D4],
])('while a string of %d Hz still rings, the one of %d Hz is named by its own octave', (lower, upper) => {
  const sound = pluckedString(lower, 2.5)
  const second = pluckedString(upper, 2)
  // The second string starts after 24,000 samples. Before that the index is negative and finds
  // nothing, hence the 0.
  const both = sound.map((sample, at) => sample + (second[at - RATE / 2] ?? 0))
  expect(octavesOff(both, upper, 0.5)).toEqual([0])
})

test('what falls by an octave is another string that rings on, and no note', () => {
  const notes = new NoteKeeper()
  const hear = (own: number, below: number) => {
    const tone = (hz: number, at: number) => Math.sin((2 * Math.PI * hz * at) / RATE)
    const sound = Float32Array.from({ length: 4096 }, (_, at) => own * tone(D4, at) + below * tone(D3, at))
    return notes.hear(sound, RATE)
  }
  expect(hear(0.3, 0.05)).toBeCloseTo(D4, 0)
  // At D4's period the sound is now only 0.6 like itself, against about 0.95 before, so the
  // detector hears D3.
  expect(hear(0.1, 0.05)).toBeNull()
})
