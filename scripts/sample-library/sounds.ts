import { between, cycle, pick, type Random, seededRandom } from './random.ts'
import { CHORD_FRETS, type Chord, type Song } from './songs.ts'

/** What espeak-ng speaks at, so that every sound is made alike. */
export const SAMPLE_RATE = 22_050

export const samplesIn = (seconds: number) => Math.round(seconds * SAMPLE_RATE)

const frequencyOf = (midiNote: number) => 440 * 2 ** ((midiNote - 69) / 12)

const OPEN_STRINGS = [40, 45, 50, 55, 59, 64]

function notesOf(chord: Chord) {
  const frets = CHORD_FRETS[chord]
  return OPEN_STRINGS.flatMap((open, string) => {
    const fret = frets[string]
    return typeof fret === 'number' ? [open + fret] : []
  })
}

interface Note {
  /** Null is a breath. */
  midiNote: number | null
  seconds: number
}

/** Every take of a song has the same tune: it hangs on the song, not on the take. */
function melodyOf(song: Song, phrases: number): Note[] {
  const random = seededRandom(song.title.length, song.beatsPerMinute)
  const beat = 60 / song.beatsPerMinute
  const home = cycle(song.chords, 0)
  const root = Math.min(...notesOf(home)) + 12
  const scale = home.endsWith('m') ? [0, 3, 5, 7, 10] : [0, 2, 4, 7, 9]
  const pitch = (step: number) =>
    root + 12 * Math.floor(step / scale.length) + (scale[((step % 5) + 5) % 5] ?? 0)
  const phrase = (last: number): Note[] => {
    let step = pick(random, [0, 2, 3])
    const notes = Array.from({ length: 6 }, () => {
      step = Math.max(-2, Math.min(6, step + pick(random, [-2, -1, -1, 1, 1, 2])))
      return { midiNote: pitch(step), seconds: beat * pick(random, [0.5, 1, 1, 1.5]) }
    })
    return [...notes, { midiNote: pitch(last), seconds: beat * 2 }, { midiNote: null, seconds: beat }]
  }
  const verse: readonly Note[][] = [phrase(3), phrase(0)]
  return Array.from({ length: phrases }, (_, index) => cycle(verse, index)).flat()
}

/** A closed mouth: strong low partials and hardly any others, pitches that slide and tremble, no consonants. */
export function hum(song: Song, phrases: number, random: Random) {
  const melody = melodyOf(song, phrases)
  const sound = new Float32Array(samplesIn(melody.reduce((sum, { seconds }) => sum + seconds, 0)))
  const tableSize = 16_384
  const wave = Float32Array.from({ length: tableSize }, (_, index) => {
    const angle = (2 * Math.PI * index) / tableSize
    return [1, 0.5, 0.22, 0.1, 0.05, 0.025].reduce(
      (sum, strength, partial) => sum + strength * Math.sin(angle * (partial + 1)),
      0,
    )
  })
  const vibratoHertz = between(random, 4.8, 5.8)
  let at = 0
  let phase = 0
  let pitch = (melody[0]?.midiNote ?? 60) - 1
  let strength = 0
  let drift = 0
  for (const { midiNote, seconds } of melody) {
    const length = samplesIn(seconds)
    for (let index = 0; index < length && at < sound.length; index++) {
      const time = index / SAMPLE_RATE
      // The lips close a little between two notes.
      const wanted = midiNote === null ? 0 : time < 0.05 ? 0.45 : 1
      strength += (wanted - strength) / (0.03 * SAMPLE_RATE)
      if (midiNote !== null) pitch += (midiNote - pitch) / (0.025 * SAMPLE_RATE)
      drift += (random() - 0.5) * 0.004 - drift * 0.0005
      const vibrato =
        0.3 * Math.min(1, Math.max(0, time - 0.2) * 3) * Math.sin(2 * Math.PI * vibratoHertz * time)
      phase = (phase + (frequencyOf(pitch + vibrato + drift) * tableSize) / SAMPLE_RATE) % tableSize
      sound[at++] = strength * ((wave[Math.floor(phase)] ?? 0) + (random() - 0.5) * 0.01)
    }
  }
  return sound
}

/** One string that is struck and left to ring: a burst of noise going round a delay line that dulls it. */
function pluckString(sound: Float32Array, start: number, seconds: number, note: number, random: Random) {
  const period = SAMPLE_RATE / frequencyOf(note) - 0.5
  const delay = Math.floor(period)
  const rest = period - delay
  const length = Math.min(samplesIn(seconds), sound.length - start)
  const ring = new Float32Array(Math.max(0, length) + delay + 2)
  let soft = 0
  const burst = Float32Array.from({ length: delay + 2 }, () => {
    soft += (random() - 0.5 - soft) * 0.6
    return soft
  })
  // Struck at a fifth of its length, the string lacks every fifth partial, and no steady pressure stays in it.
  const struckAt = Math.floor(burst.length / 5)
  burst.forEach((value, index) => {
    ring[index] = value - (burst[(index + struckAt) % burst.length] ?? 0)
  })
  const release = samplesIn(0.01)
  for (let index = 0; index < length; index++) {
    const newest = index + delay + 2
    const back = newest - delay
    const value =
      0.498 * ((1 - rest) * (ring[back] ?? 0) + (ring[back - 1] ?? 0) + rest * (ring[back - 2] ?? 0))
    ring[newest] = value
    sound[start + index] = (sound[start + index] ?? 0) + value * Math.min(1, (length - index) / release)
  }
}

/** Four beats a chord: the thumb on the lowest string, then strums down and up. */
export function pluck(song: Song, rounds: number, random: Random) {
  const beat = 60 / song.beatsPerMinute
  const chords = Array.from({ length: rounds }, () => song.chords).flat()
  const ringOut = 2
  const sound = new Float32Array(samplesIn(chords.length * 4 * beat + ringOut))
  const strokes = [
    { at: 0, lasts: 1, strings: 1 },
    { at: 1, lasts: 1, strings: 6 },
    { at: 2, lasts: 0.5, strings: 6 },
    { at: 2.5, lasts: 1.5, strings: 6, up: true },
  ]
  chords.forEach((chord, bar) => {
    for (const { at, lasts, strings, up } of strokes) {
      const notes = notesOf(chord).slice(0, strings)
      if (up) notes.reverse()
      notes.forEach((note, order) => {
        const late = order * 0.012 + random() * 0.01
        const start = samplesIn((bar * 4 + at) * beat + late)
        const isLast = bar === chords.length - 1 && up
        pluckString(sound, start, isLast ? lasts * beat + ringOut : lasts * beat, note, random)
      })
    }
  })
  return sound
}

/** A street through an open window: a low rumble under a wash that comes and goes. */
export function street(seconds: number, random: Random) {
  const swellSeconds = between(random, 5, 9)
  let rumble = 0
  let wash = 0
  return Float32Array.from({ length: samplesIn(seconds) }, (_, index) => {
    const white = random() * 2 - 1
    rumble += (white - rumble) * 0.02
    wash += (white - wash) * 0.3
    const swell = 0.6 + 0.4 * Math.sin((2 * Math.PI * index) / samplesIn(swellSeconds))
    return rumble + wash * 0.25 * swell
  })
}
