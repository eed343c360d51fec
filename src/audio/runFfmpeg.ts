import { ffmpegBin } from '../runtime/binaries.ts'
import type { ChildOptions } from '../runtime/runChild.ts'
import { runTool } from '../runtime/runTool.ts'

/** Runs an ffmpeg that says nothing unless something is wrong. */
export const quietFfmpeg = (
  args: readonly string[],
  options?: Pick<ChildOptions, 'cwd' | 'signal' | 'onStdout'>,
) => runTool(ffmpegBin(), ['-hide_banner', '-loglevel', 'error', ...args], options)

/** When the disk is full by the time the last part is written, ffmpeg says so and still ends with code 0. */
const LOST_END = /Error (writing trailer|closing file)/

/** Has ffmpeg write a file. An abort kills it at once; part of the file may be there then, as after a failure. */
export async function runFfmpeg(args: readonly string[], signal?: AbortSignal) {
  const { code, stderr } = await quietFfmpeg(args, { signal })
  if (code !== 0 || LOST_END.test(stderr)) throw new Error(`ffmpeg failed (${code}): ${stderr.trim()}`)
}
