/*
 * Works out the string frequencies of the tunings on offer, and finds the tuning for an id and the
 * string nearest to a frequency. Frequencies are calculated from note names in equal temperament,
 * so they aren't rounded.
 */
import { centsOff } from './cents.ts'

const A4_HZ = 440
const A4_MIDI = 69
const NOTES = ['C', 'C#', 'D', 'D#', 'E', 'F', 'F#', 'G', 'G#', 'A', 'A#', 'B']

export interface TunedString {
  note: string
  octave: number
  frequency: number
}

export interface Tuning {
  id: string
  name: string
  /** From low to high. */
  strings: readonly TunedString[]
}

export function noteString(note: string, octave: number): TunedString {
  const step = NOTES.indexOf(note)
  if (step < 0) throw new Error(`No such note: ${note}`)
  // Octaves start at C. E2 is 12 * 3 + 4 = 40, which is 29 semitones below A4, so about 82.41 Hz.
  const midi = 12 * (octave + 1) + step
  return { note, octave, frequency: A4_HZ * 2 ** ((midi - A4_MIDI) / 12) }
}

const D2 = noteString('D', 2)
const A2 = noteString('A', 2)
const D3 = noteString('D', 3)
const G3 = noteString('G', 3)
const A3 = noteString('A', 3)
const B3 = noteString('B', 3)
const D4 = noteString('D', 4)

const DEFAULT_TUNING: Tuning = {
  id: 'standard',
  name: 'Standard',
  strings: [noteString('E', 2), A2, D3, G3, B3, noteString('E', 4)],
}

export const TUNINGS: readonly Tuning[] = [
  DEFAULT_TUNING,
  { id: 'open-g', name: 'Open G', strings: [D2, noteString('G', 2), D3, G3, B3, D4] },
  { id: 'open-d', name: 'Open D', strings: [D2, A2, D3, noteString('F#', 3), A3, D4] },
  { id: 'dadgad', name: 'DADGAD', strings: [D2, A2, D3, G3, A3, D4] },
]

/**
 * Null or an unknown id, as storage may hold, gets the standard tuning.
 */
export const tuningById = (id: string | null) => TUNINGS.find((tuning) => tuning.id === id) ?? DEFAULT_TUNING

/** The lower one where two are as near. */
export function nearestString(frequency: number, { strings }: Tuning) {
  // Compared in cents, since a semitone spans more hertz on a high string than on a low one.
  const distances = strings.map((string) => Math.abs(centsOff(frequency, string.frequency)))
  return distances.indexOf(Math.min(...distances))
}
