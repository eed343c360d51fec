import { type Frames, readFrames } from './readFrames.ts'
import { runFfmpeg } from './runFfmpeg.ts'

interface FrameCut extends Frames {
  outputPath: string
}

/** Writes a part of a recording as a WAV of floats, since a decoded sound may be a little louder than whole numbers can tell. */
export async function cutFrames({ outputPath, ...frames }: FrameCut) {
  await runFfmpeg([...readFrames(frames), '-map', '0:a:0', '-c:a', 'pcm_f32le', '-y', outputPath])
}
