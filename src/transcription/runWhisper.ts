import { existsSync, readFileSync } from 'node:fs'
import { delimiter, dirname, join } from 'node:path'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { ffmpegBin } from '../runtime/binaries.ts'
import { errorTail } from '../runtime/runChild.ts'
import { runTool } from '../runtime/runTool.ts'

export type WhisperRun =
  /** Null when the tool had nothing to write down. */
  { ok: true; output: string | null } | { ok: false; message: string }

interface WhisperCall {
  tool: 'whisper-cli' | 'whisper'
  path: string
  /** The arguments, given the folder that is there for this run alone. */
  args: (folder: string) => readonly string[]
  /** What the tool calls its file in that folder. */
  outputName: string
  soundSeconds?: number | undefined
  signal?: AbortSignal | undefined
}

/**
 * Both tools end with code 0 also when they couldn't read the sound or write the words. Then there is no file or an empty
 * one, and the reason may stand in their error output: on a line of its own, or at the end of a stack.
 */
const hiddenFailure = (stderr: string) =>
  /^error:.*$/m.exec(stderr)?.[0] ??
  (stderr.includes('Traceback (most recent call last)') && errorTail(stderr))

export function runWhisper(
  purpose: 'tx' | 'voice',
  { tool, path, args, outputName, soundSeconds, signal }: WhisperCall,
) {
  const prefix = `pellucrane-${purpose}-${Date.now()}-`
  // The reference tool looks for ffmpeg on the PATH, which for an app started from Finder holds next to nothing.
  const folders = [process.env.PATH, dirname(ffmpegBin())].filter(Boolean)
  const env = { ...process.env, PATH: folders.join(delimiter) }
  return withTempFolder(prefix, async (folder): Promise<WhisperRun> => {
    const { code, stderr } = await runTool(path, args(folder), { env, soundSeconds, signal })
    const failed = (reason: string) =>
      ({ ok: false, message: `${tool} failed (${code}): ${reason}` }) as const
    if (code !== 0) return failed(errorTail(stderr))
    const file = join(folder, outputName)
    const output = existsSync(file) ? readFileSync(file, 'utf8') : null
    if (output) return { ok: true, output }
    // A full disk takes the file's name and none of its words.
    const reason = hiddenFailure(stderr) || (output === '' && 'the transcript is an empty file')
    return reason ? failed(reason) : { ok: true, output: null }
  })
}

interface WhisperCliCall {
  path: string
  modelPath: string
  audioPath: string
  options: readonly string[]
  soundSeconds?: number | undefined
  signal?: AbortSignal | undefined
}

/** `whisper-cli` with its full JSON, which tells how sure it was of each word. */
export const runWhisperCli = (
  purpose: 'tx' | 'voice',
  { path, modelPath, audioPath, options, soundSeconds, signal }: WhisperCliCall,
) =>
  runWhisper(purpose, {
    tool: 'whisper-cli',
    path,
    args: (folder) => [
      ...['-m', modelPath, '-f', audioPath, '-ojf', '-of', join(folder, 'transcript')],
      ...options,
    ],
    outputName: 'transcript.json',
    soundSeconds,
    signal,
  })
