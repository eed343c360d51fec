import { ffmpegBin } from '../runtime/binaries.ts'
import { type ChildOptions, errorTail } from '../runtime/runChild.ts'
import { runTool } from '../runtime/runTool.ts'

/** Runs an ffmpeg that says nothing unless something is wrong. */
export const quietFfmpeg = (
  args: readonly string[],
  options?: Pick<ChildOptions, 'cwd' | 'signal' | 'onStdout'>,
) => runTool(ffmpegBin(), ['-hide_banner', '-loglevel', 'error', ...args], options)

/** When the disk is full by the time the last part is written, ffmpeg says so and still ends with code 0. */
const LOST_END = /Error (writing trailer|closing file)/

/**
 * Has ffmpeg write a file. An abort kills it at once; part of the file may be there then, as after a failure. Work of many
 * steps names this one, and its error then tells only the end of what ffmpeg said.
 */
export async function runFfmpeg(args: readonly string[], signal?: AbortSignal, step?: string) {
  const { code, stderr } = await quietFfmpeg(args, { signal })
  if (code === 0 && !LOST_END.test(stderr)) return
  throw new Error(
    step
      ? `ffmpeg (${step}) failed (${code}): ${errorTail(stderr)}`
      : `ffmpeg failed (${code}): ${stderr.trim()}`,
  )
}
