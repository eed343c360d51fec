import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { AAC_ENCODE } from '../../src/audio/encodeAac.ts'
import { isWholeMp4 } from '../../src/audio/mp4Codec.ts'
import { computePeaks } from '../../src/audio/peaks.ts'
import { quietFfmpeg } from '../../src/audio/runFfmpeg.ts'
import { withTempFolder } from '../../src/filesystem/tempFolder.ts'
import { eachLine } from '../../src/runtime/eachLine.ts'
import { BARS, drawWave, HEIGHT, MARGIN, PLAYED, STILL_TO_COME, WAVE_WIDTH, WIDTH } from './picture.ts'
import { subtitles, type VideoWords } from './words.ts'

interface Work {
  audioPath: string
  outputPath: string
  seconds: number
  onProgress: (fraction: number) => void
}

const FRAME_RATE = 10

/** Runs ffmpeg and passes on how much of the sound it has done. Answers what it complained of, or null when all is well. */
async function encode({ outputPath, seconds, onProgress }: Work, args: readonly string[], cwd?: string) {
  const onStdout = eachLine((line) => {
    const [, microseconds] = /^out_time_us=(\d+)/.exec(line) ?? []
    if (microseconds) onProgress(Math.min(1, Number(microseconds) / 1e6 / seconds))
  })
  const { code, stderr } = await quietFfmpeg(['-progress', 'pipe:1', ...args, '-y', outputPath], {
    onStdout,
    ...(cwd && { cwd }),
  })
  if (code === 0 && isWholeMp4(outputPath)) return null
  return stderr.trim() || `ffmpeg ended with ${code}`
}

export async function encodeAudio(work: Work, bitrate: number) {
  const sound = ['-map', '0:a:0', '-c:a', 'aac', '-b:a', String(bitrate)]
  const complaint = await encode(work, ['-i', work.audioPath, ...sound, '-movflags', '+faststart'])
  if (complaint) throw new Error(complaint)
}

/**
 * Two pictures of the wave, and a mask that moves over them with the sound. It's drawn only as often as it moves by a
 * pixel: a long video then takes hardly longer than its sound.
 */
function movingPicture(seconds: number, withWords: boolean) {
  const rate = Math.min(FRAME_RATE, WAVE_WIDTH / seconds).toFixed(6)
  const picture = (name: string) => ['-loop', '1', '-framerate', rate, '-t', String(seconds), '-i', name]
  const size = `${WIDTH}:${HEIGHT}`
  const graph = [
    '[1]format=gbrp[coming]',
    '[2]format=gbrp[played]',
    `color=c=white:s=${WIDTH}x${HEIGHT}:r=${rate},format=gbrp,pad=${2 * WIDTH}:${HEIGHT}:0:0:black,` +
      `crop=${size}:${WIDTH - MARGIN}-${WAVE_WIDTH}*t/${seconds}:0[mask]`,
    `[coming][played][mask]maskedmerge${withWords ? ',ass=filename=words.ass' : ''},` +
      `format=yuv420p,fps=${FRAME_RATE},trim=duration=${seconds}[picture]`,
  ]
  return {
    inputs: [...picture('coming.ppm'), ...picture('played.ppm')],
    output: [
      '-filter_complex',
      graph.join(';'),
      '-map',
      '[picture]',
      '-c:v',
      'libx264',
      '-preset',
      'veryfast',
    ],
  }
}

export const makeVideo = (work: Work, words: VideoWords) =>
  withTempFolder('videomake-', async (folder) => {
    const { peaks } = await computePeaks(work.audioPath, BARS)
    writeFileSync(join(folder, 'coming.ppm'), drawWave(peaks, STILL_TO_COME))
    writeFileSync(join(folder, 'played.ppm'), drawWave(peaks, PLAYED))
    writeFileSync(join(folder, 'words.ass'), subtitles(words))
    // A memo may be named after the place where it was made, which is nobody's business.
    const sound = ['-map', '0:a:0', '-map_metadata', '-1', ...AAC_ENCODE]
    const encodeWith = (withWords: boolean) => {
      const { inputs, output } = movingPicture(work.seconds, withWords)
      const args = ['-i', work.audioPath, ...inputs, ...output, ...sound, '-movflags', '+faststart']
      return encode(work, args, folder)
    }
    let complaint = await encodeWith(true)
    // Some builds of ffmpeg can't write. The wave alone is better than no video. Newer ones name the filter that they lack
    // only where its option has a name.
    if (complaint?.includes("No such filter: 'ass'")) complaint = await encodeWith(false)
    if (complaint) throw new Error(complaint)
  })
