/*
 * Feeds series of frequencies, 50 ms apart, to a TunerSmoother and checks the string, the cents
 * and the in-tune verdict that show for them. The first test begins further back, with synthesized
 * plucked strings that a NoteKeeper turns into frequencies. The time is handed in as a number, so
 * nothing here has to wait.
 */
import { expect, test } from 'vitest'
import { mulberry32 } from '../../data/effects/reverbImpulse.ts'
import { pluckedString, windowsOf } from '../../testing/pluckedString.ts'
import { NoteKeeper } from './noteKeeper.ts'
import { type TunerReading, TunerSmoother } from './tunerSmoother.ts'
import { TUNINGS, tuningById } from './tunings.ts'

const FRAME_MS = 50
const STANDARD = tuningById('standard')
const [A2, D3] = [110, 146.83]
/**
 * 1200 cents double a frequency, so sharpBy(1200) is 220 Hz.
 */
const sharpBy = (cents: number, hz = A2) => hz * 2 ** (cents / 1200)

/** What shows for each frame. */
const follow = (heard: readonly (number | null)[], smoother = new TunerSmoother(STANDARD)) =>
  heard.map((frequency, frame) => smoother.push(frequency, frame * FRAME_MS))

const frames = (count: number, frequency: number | null) => Array<number | null>(count).fill(frequency)
const show = (reading: TunerReading | null | undefined) =>
  reading && [reading.string, reading.cents, reading.inTune]

/**
 * Seeded, so that each run of the tests hears the same noise.
 */
const hiss = mulberry32(1)
const LISTENINGS = {
  near: (sound: Float32Array) => sound,
  quiet: (sound: Float32Array) => sound.map((sample) => sample / 12),
  noisy: (sound: Float32Array) => sound.map((sample) => sample + 0.04 * (hiss() - 0.5)),
}

test.each(Object.entries(LISTENINGS))('each string that is plucked is named, %s', (_, listen) => {
  // Tunings share strings, so each frequency is synthesized and heard only once per listening.
  const heard = new Map<number, (number | null)[]>()
  const hear = (hz: number) => {
    const notes = new NoteKeeper()
    return windowsOf(listen(pluckedString(hz, 1.5))).map((window) => notes.hear(window, 48_000))
  }
  for (const tuning of TUNINGS) {
    const named = tuning.strings.map(({ frequency }) => {
      const found = heard.get(frequency) ?? hear(frequency)
      heard.set(frequency, found)
      const readings = follow(found, new TunerSmoother(tuning)).filter((reading) => reading !== null)
      return [...new Set(readings.map(({ string }) => string))]
    })
    expect(named, tuning.name).toEqual([[0], [1], [2], [3], [4], [5]])
  }
  // 440 Hz lies above the highest string, E4 at about 329.63 Hz, and is no note in any window.
  expect(hear(440)).toEqual(frames(28, null))
})

test('a note shows from its fourth frame on, and for a second after its last', () => {
  // The last note is at 150 ms, so the reading goes at 1150 ms, frame 23. The median starts empty
  // then, and takes four notes again.
  const shown = follow([...frames(4, A2), ...frames(20, null), ...frames(4, A2)])
  expect(shown.map((reading) => reading !== null)).toEqual([
    ...Array(3).fill(false),
    ...Array(20).fill(true),
    ...Array(4).fill(false),
    true,
  ])
})

test.each([
  [2, [1, 2, false], [1, 2, true]],
  [3.4, [1, 3, false], [1, 3, false]],
  [-0.3, [1, 0, false], [1, 0, true]],
])('%d cents off is in tune once it was held, if it’s near enough', (cents, early, late) => {
  // The reading first shows at 150 ms, so 500 ms are held at frame 13. 3.4 cents read as 3 but are
  // judged unrounded, hence never in tune.
  const shown = follow(frames(40, sharpBy(cents)))
  expect(show(shown[12])).toEqual(early)
  expect(show(shown[13])).toEqual(late)
  expect(show(shown.at(-1))).toEqual(late)
})

test('the needle goes to another string at once, and hardly trembles on one', () => {
  // Three D3 among seven leave the median at A2; the fourth tips it.
  const moved = follow([...frames(20, A2), ...frames(4, D3)])
  expect(moved.slice(-2).map(show)).toEqual([
    [1, 0, true],
    [2, 0, false],
  ])
  const trembling = Array.from({ length: 60 }, (_, frame) => sharpBy(8 + 3 * Math.sin(frame * 2)))
  const cents = follow(trembling).flatMap((reading) => reading?.cents ?? [])
  expect(Math.max(...cents) - Math.min(...cents)).toBeLessThanOrEqual(2)
})

test('the string that was chosen is the measure, though another is nearer', () => {
  const smoother = new TunerSmoother(STANDARD, 2)
  const [last] = follow(frames(4, A2), smoother).slice(-1)
  expect(show(last)).toEqual([2, -500, false])
  smoother.configure(STANDARD, null)
  // One push is enough, because configure keeps the notes heard so far.
  expect(show(smoother.push(A2, 200))).toEqual([1, 0, false])
})
