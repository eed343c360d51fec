/*
 * Writes down a short spoken command with whisper-cli. It checks for the binary, picks the
 * smallest downloaded model whatever the settings name, runs it and reads the words from its
 * output. Failures that it detects itself are thrown as `VoiceTranscribeError`, whose code lets a
 * caller tell a missing binary or model from a failed run.
 */
import { existsSync } from 'node:fs'
import { whisperCppBin } from '../runtime/binaries.ts'
import { listModelStatuses, modelFilePath } from '../runtime/models.ts'
import { runWhisperCli } from './runWhisper.ts'
import { parseCommandJson } from './whisperOutput.ts'

/** Steers the model towards the words of commands. */
export const VOICE_COMMAND_PROMPT =
  'Audio mixing commands: play. pause. stop. rewind 30 seconds. forward 10 seconds. skip back 5. ' +
  'increase 12k a little. boost 8k. cut 250. more high end. less nasal. less mud. more bass. more presence. less harsh.'

export class VoiceTranscribeError extends Error {
  override name = 'VoiceTranscribeError'
  readonly code: 'no_binary' | 'no_model' | 'failed'

  constructor(code: VoiceTranscribeError['code'], message: string) {
    super(message)
    this.code = code
  }
}

export function smallestDownloadedWhisperModelId() {
  const downloaded = listModelStatuses().filter((status) => status.downloaded)
  // `filter` made a new array, so sorting in place leaves the list of statuses as it was. Null
  // means that nothing is downloaded.
  return downloaded.sort((one, other) => one.approxBytes - other.approxBytes)[0]?.id ?? null
}

/** Writes down a spoken command with the smallest model there is: whoever gave it waits for it. */
export async function transcribeCommand(audioPath: string, signal?: AbortSignal) {
  const started = Date.now()
  const path = whisperCppBin()
  if (!existsSync(path)) throw new VoiceTranscribeError('no_binary', `whisper-cli not found at ${path}`)
  const model = smallestDownloadedWhisperModelId()
  if (model === null) {
    throw new VoiceTranscribeError(
      'no_model',
      'No Whisper model downloaded. Download it in Settings › General.',
    )
  }
  const modelPath = modelFilePath(model)
  // The choice of a model rests on its listed status; the file itself is checked here, right
  // before it is used.
  if (!modelPath || !existsSync(modelPath)) {
    throw new VoiceTranscribeError('no_model', `Whisper model "${model}" is missing on disk.`)
  }
  // A single word is easily taken for noise, and an earlier command must not colour this one.
  const listening = ['-mc', '0', '-sns', '-nth', '0.9']
  // The language is fixed to English like the prompt, where recordings have theirs detected.
  const options = ['-l', 'en', '-np', '--prompt', VOICE_COMMAND_PROMPT, ...listening]
  const run = await runWhisperCli('voice', { path, modelPath, audioPath, options, signal })
  if (!run.ok) throw new VoiceTranscribeError('failed', run.message)
  // A run that succeeds without output is an empty command, not a failure.
  return {
    text: run.output === null ? '' : parseCommandJson(run.output),
    model,
    latencyMs: Date.now() - started,
  }
}
