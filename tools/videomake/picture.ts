export const WIDTH = 432
export const HEIGHT = 288
/** Left and right of the wave and the words. */
export const MARGIN = 20
export const WAVE_WIDTH = WIDTH - 2 * MARGIN

const BAR_WIDTH = 3
const BAR_STEP = 4
export const BARS = WAVE_WIDTH / BAR_STEP

const WAVE_MIDDLE = 172
const WAVE_HEIGHT = 108

type Colour = readonly [red: number, green: number, blue: number]
const GROUND: Colour = [0x1c, 0x1c, 0x1e]
export const STILL_TO_COME: Colour = [0x5c, 0x5c, 0x62]
export const PLAYED: Colour = [0x35, 0xd9, 0x7e]

/** The whole picture but its words, as a file that ffmpeg reads: the wave, in one colour, from peaks between 0 and 1. */
export function drawWave(peaks: readonly number[], colour: Colour) {
  const pixels = Buffer.alloc(WIDTH * HEIGHT * 3, Buffer.from(GROUND))
  const bar = Buffer.alloc(BAR_WIDTH * 3, Buffer.from(colour))
  for (const [index, peak] of peaks.entries()) {
    const half = Math.max(1, Math.round((peak * WAVE_HEIGHT) / 2))
    const left = MARGIN + index * BAR_STEP
    for (let y = WAVE_MIDDLE - half; y < WAVE_MIDDLE + half; y++) pixels.set(bar, (y * WIDTH + left) * 3)
  }
  return Buffer.concat([Buffer.from(`P6 ${WIDTH} ${HEIGHT} 255\n`), pixels])
}
