/*
 * Turns an audio file into text with times, choosing between several speech models. The loudness
 * of the speech band is measured first, and the gate made from it goes along to whatever model
 * runs: a file whose peak stays below it never reaches a model. Speech tries the speech
 * transcriber first and falls back to Whisper when that throws, while lyrics go straight to
 * Whisper. Both Whisper paths take the same sample, turn a failed run into a thrown error and a
 * run without output into an empty transcript.
 */
import { existsSync } from 'node:fs'
import { parse } from 'node:path'
import { measureSpeechBandLevels, peakDbfs, profileSeconds } from '../audio/levels.ts'
import { whisperCppBin } from '../runtime/binaries.ts'
import { modelFilePath } from '../runtime/models.ts'
import { speechGateDbfs, transcribeBackend, whisperBin, whisperModel } from '../settings/env.ts'
import { isSung } from '../shared/contentStyles.ts'
import type { TranscribeBackend } from '../shared/settings.ts'
import type { TranscriptSegment } from '../shared/transcript.ts'
import type { SpeechGate } from './heardLines.ts'
import { runWhisper, runWhisperCli, type WhisperRun } from './runWhisper.ts'
import {
  noteSpeechTranscriberFallback,
  type SPEECH_TRANSCRIBER_BACKEND,
  transcribeWithSpeechTranscriber,
} from './speechTranscriber.ts'
import {
  LYRICS_NO_SPEECH_PROB_THRESHOLD,
  NO_SPEECH_PROB_THRESHOLD,
  parseWhisperCppJson,
  parseWhisperJson,
  type TranscribeMode,
} from './whisperOutput.ts'

export interface TranscriptionResult {
  text: string
  /** Timed from the start of the recording, not of the file that was heard. */
  segments: TranscriptSegment[]
  backend: TranscribeBackend | typeof SPEECH_TRANSCRIBER_BACKEND
  model: string
  latencyMs: number
  estimatedCostUsd: number
}

/** Singing is quieter in the speech band than speech. */
export const LYRICS_GATE_RELAX_DB = 12

/** Shows the model what lyrics look like: lines without quotes or headings. */
export const LYRICS_INITIAL_PROMPT = [
  'I walked out in the morning light',
  'and everything was still',
  'you said my name across the room',
  'I hear it even now',
].join('\n')

export const transcribeModeForStyle = (contentStyle: string | null | undefined): TranscribeMode =>
  isSung(contentStyle) ? 'lyrics' : 'speech'

interface Sample {
  audioPath: string
  /** Where in the recording the file starts. */
  startSeconds: number
  mode: TranscribeMode
  gate: SpeechGate
  model: string
  signal: AbortSignal | undefined
}

/** Writes down the words of a file that starts at `startSeconds` of its recording. */
export async function transcribeAudioSample(
  audioPath: string,
  options: { startSeconds?: number; mode?: TranscribeMode; signal?: AbortSignal | undefined } = {},
): Promise<TranscriptionResult> {
  const { startSeconds = 0, mode = 'speech', signal } = options
  signal?.throwIfAborted()
  // Taken before the levels are measured, so the latency includes that work too.
  const started = Date.now()
  const backend = transcribeBackend()
  const model = whisperModel()
  // Lyrics lower the gate by 12 dB: with a setting of -45, a sung file is dropped only when its
  // peak is under -57.
  const gateDbfs = speechGateDbfs() - (mode === 'lyrics' ? LYRICS_GATE_RELAX_DB : 0)
  const levelsDbfs = await measureSpeechBandLevels(audioPath, signal)
  signal?.throwIfAborted()
  const gate = { levelsDbfs, gateDbfs }
  // A function, because the latency is read when the result is made. Its argument is awaited
  // first, so a Whisper run is counted in full.
  const result = (heard: Pick<TranscriptionResult, 'text' | 'segments'>) => ({
    ...heard,
    backend,
    model,
    latencyMs: Date.now() - started,
    estimatedCostUsd: 0,
  })
  // An empty profile tells nothing about loudness, so such a file still goes to a model. A peak
  // exactly at the gate passes as well.
  if (levelsDbfs.length > 0 && peakDbfs(levelsDbfs) < gateDbfs) return result({ text: '', segments: [] })

  if (mode === 'speech') {
    try {
      // The await matters: without it a rejection would leave the function past the catch, and
      // Whisper would never get its turn.
      return await transcribeWithSpeechTranscriber(audioPath, startSeconds, gate, signal)
    } catch (error) {
      // A cancelled run lands here too. It has to end the whole call, not start a second model.
      signal?.throwIfAborted()
      noteSpeechTranscriberFallback(error)
    }
  }
  const sample = { audioPath, startSeconds, mode, gate, model, signal }
  return result(
    await (backend === 'whisper_cpp' ? transcribeWithWhisperCpp(sample) : transcribeWithWhisper(sample)),
  )
}

function outputOf(run: WhisperRun) {
  if (!run.ok) throw new Error(run.message)
  return run.output
}

async function transcribeWithWhisperCpp({ audioPath, startSeconds, mode, gate, model, signal }: Sample) {
  const path = whisperCppBin()
  if (!existsSync(path)) throw new Error(`whisper-cli not found at ${path}`)
  const modelPath = modelFilePath(model)
  if (!modelPath) throw new Error(`Unknown Whisper model "${model}"`)
  if (!existsSync(modelPath)) {
    throw new Error(`Whisper model "${model}" is not downloaded yet. Download it in Settings › General.`)
  }
  // Lyrics accept up to 0.9 where speech stops at 0.6. The parser of this output has no such
  // figure to check, so the tool gets the limit as an option.
  const silence = mode === 'lyrics' ? LYRICS_NO_SPEECH_PROB_THRESHOLD : NO_SPEECH_PROB_THRESHOLD
  const options = ['-l', 'auto', '-np', '--no-speech-thold', String(silence)]
  // Given its own words as context, the model repeats one sung line over and over.
  if (mode === 'lyrics') options.push('--prompt', LYRICS_INITIAL_PROMPT, '-mc', '0')
  const soundSeconds = profileSeconds(gate.levelsDbfs)
  const output = outputOf(
    await runWhisperCli('tx', { path, modelPath, audioPath, options, soundSeconds, signal }),
  )
  return output === null ? { text: '', segments: [] } : parseWhisperCppJson(output, startSeconds, gate, mode)
}

/**
 * The model goes to this tool by name, so no file of it is looked up first as for whisper-cli. The
 * silence limits are applied later, when the JSON is parsed.
 */
async function transcribeWithWhisper({ audioPath, startSeconds, mode, gate, model, signal }: Sample) {
  const path = whisperBin()
  if (!existsSync(path)) throw new Error(`whisper not found at ${path}`)
  const options = ['--verbose', 'False', '--fp16', 'False', '--condition_on_previous_text', 'False']
  if (mode === 'lyrics') options.push('--initial_prompt', LYRICS_INITIAL_PROMPT)
  const run = await runWhisper('tx', {
    tool: 'whisper',
    path,
    // The folder is known only once the run is set up, hence a function. The tool names its output
    // after the sound: `take.wav` gives `take.json`.
    args: (folder) => [
      ...[audioPath, '--model', model, '--output_dir', folder, '--output_format', 'json'],
      ...options,
    ],
    outputName: `${parse(audioPath).name}.json`,
    soundSeconds: profileSeconds(gate.levelsDbfs),
    signal,
  })
  const output = outputOf(run)
  return output === null ? { text: '', segments: [] } : parseWhisperJson(output, startSeconds, gate, mode)
}
