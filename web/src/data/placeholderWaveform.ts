/** As many bars as the player draws, so that nothing widens or narrows when the real ones arrive. */
const BARS = 160
const SHAPES = 16

/** A few shapes shared by all: thousands of recordings are read anew every few seconds. */
const shapes = Array.from({ length: SHAPES }, (_, shape) =>
  Array.from({ length: BARS }, (_, bar) => {
    const phrase = Math.sin(bar / 23 + shape)
    const syllable = Math.sin(bar / (2 + shape / SHAPES))
    return 0.2 + 0.5 * Math.abs(phrase * syllable)
  }),
)

/** Something quiet to draw until the recording's own waveform is there; the same one each time. */
export function placeholderWaveform(id: string): readonly number[] {
  let sum = 0
  for (let at = 0; at < id.length; at++) sum += id.charCodeAt(at)
  return shapes[sum % SHAPES] ?? []
}
