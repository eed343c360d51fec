/*
 * Measures computePeaks on a generated recording, with ffmpeg's plain decoding of the same file as
 * the limit. The sound is made once, before the rounds, in a temporary folder lent for the whole
 * bench.
 */
import { join } from 'node:path'
import { computePeaks } from '../src/audio/peaks.ts'
import { runFfmpeg } from '../src/audio/runFfmpeg.ts'
import { withTempFolder } from '../src/filesystem/tempFolder.ts'
import { fastestInTurns } from './inTurns.ts'

/** Many short rounds: on a busy machine too, some of each are left in peace. */
const ROUNDS = 60
const SOUND = 'aevalsrc=0.4*sin(1400*t)*(0.6+0.4*sin(t))+0.02*(random(0)-0.5):s=48000:d=30'

export default [
  {
    name: 'the waveform of a recording of ten minutes',
    limitName: 'ffmpeg decoding the same file to nothing',
    aim: 1.3,
    run: () =>
      withTempFolder('bench-waveform-', async (folder) => {
        const short = join(folder, 'half a minute.m4a')
        const long = join(folder, 'ten minutes.m4a')
        await runFfmpeg(['-f', 'lavfi', '-i', SOUND, '-c:a', 'aac', '-b:a', '64k', short])
        // The loop count is of repeats after the first pass: 20 times 30 seconds is 600. Copying
        // the stream spares encoding it again.
        await runFfmpeg(['-stream_loop', '19', '-i', short, '-c', 'copy', long])
        return fastestInTurns(ROUNDS, {
          ours: () => computePeaks(long),
          limit: () => runFfmpeg(['-i', long, '-f', 'null', '-']),
        })
      }),
  },
]
