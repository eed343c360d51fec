import { rmSync, writeFileSync } from 'node:fs'
import { runFfmpeg } from './runFfmpeg.ts'

/** In ffmpeg's lists a quote can't stand between quotes: they end, it follows escaped, and they begin again. */
const listed = (path: string) => `file '${path.replaceAll("'", "'\\''")}'`

/** Joins WAV files of one format, in their order, without encoding them again. */
export async function concatWavs(
  paths: readonly string[],
  outputPath: string,
  signal?: AbortSignal,
  step?: string,
) {
  const [first] = paths
  if (first === undefined) throw new Error('concatWavs: no inputs')
  const copyTo = ['-c', 'copy', '-y', outputPath]
  if (paths.length === 1) return runFfmpeg(['-i', first, ...copyTo], signal, step)
  const listPath = `${outputPath}.txt`
  writeFileSync(listPath, paths.map(listed).join('\n'))
  try {
    await runFfmpeg(['-f', 'concat', '-safe', '0', '-i', listPath, ...copyTo], signal, step)
  } finally {
    rmSync(listPath, { force: true })
  }
}
