import { centsOff } from './cents.ts'
import { detectPitch, noteNear } from './pitchDetector.ts'

/** Stronger by this than at the last look, a string was plucked. One that rings only fades. */
const PLUCKED = 1.3
/** What repeats as clearly twice as fast may be two strings, an octave apart. */
const TWO_STRINGS = 0.7
/** No peg is turned as far between two looks. */
const SAME_NOTE_CENTS = 50

const isSame = (hz: number, other: number) => Math.abs(centsOff(hz, other)) < SAME_NOTE_CENTS

/**
 * Keeps to the octave in which a string was plucked. Later the sound misleads: through a small microphone a low string
 * ends up an octave higher, and what seems to fall by an octave is another string that still rings.
 */
export class NoteKeeper {
  #power = 0
  /** In hertz. Null until the string that was plucked last is named. */
  #note: number | null = null
  #isAlone = false

  /** The note that sounds, in hertz, or null. */
  hear(samples: Float32Array, sampleRate: number) {
    const power = samples.reduce((sum, sample) => sum + sample * sample, 0)
    if (power > PLUCKED * this.#power) this.#note = null
    this.#power = power
    const heard = detectPitch(samples, sampleRate)?.frequency
    if (!heard) return null

    if (this.#note === null) {
      this.#note = heard
      this.#isAlone = noteNear(samples, sampleRate, 2 * heard).clarity < TWO_STRINGS
    }
    if (isSame(heard, this.#note / 2)) return null
    const isOctave = this.#isAlone && isSame(heard, 2 * this.#note)
    const note = isOctave ? noteNear(samples, sampleRate, heard / 2).frequency : heard
    if (isSame(note, this.#note)) this.#note = note
    return note
  }
}
