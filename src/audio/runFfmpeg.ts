import { ffmpegBin } from '../runtime/binaries.ts'
import { runChild } from '../runtime/runChild.ts'

/** Has ffmpeg write a file. An abort kills it at once; part of the file may be there then, as after a failure. */
export async function runFfmpeg(args: readonly string[], signal?: AbortSignal) {
  const { code, stderr } = await runChild(ffmpegBin(), ['-hide_banner', '-loglevel', 'error', ...args], {
    signal,
  })
  if (code !== 0) throw new Error(`ffmpeg failed (${code}): ${stderr.trim()}`)
}
