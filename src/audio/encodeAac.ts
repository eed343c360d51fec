import { ffmpegBin } from '../runtime/binaries.ts'
import { runChild } from '../runtime/runChild.ts'
import { isWholeMp4 } from './mp4Codec.ts'

/** How ffmpeg is told to encode whatever the app keeps. */
export const AAC_ENCODE = ['-c:a', 'aac', '-b:a', '192k']

/** Encodes a whole sound file. After a failure part of the output may be there. */
export async function encodeToAacM4a(inputPath: string, outputPath: string) {
  const { code } = await runChild(ffmpegBin(), ['-y', '-i', inputPath, '-vn', ...AAC_ENCODE, outputPath])
  if (code !== 0 || !isWholeMp4(outputPath)) {
    throw new Error(`ffmpeg AAC encode failed with code ${code}`)
  }
}
