/*
 * Runs the on-device speech helper on an audio file and turns the JSON it prints into timed lines
 * for a transcript. `recognise` runs the tool and sorts its outcomes, the parser accepts or
 * refuses the output as a whole, and the segments are then shifted to the recording's clock and
 * passed through the gate. Two kinds of error leave here: one for a Mac that can't do this, and
 * plain errors for a run that went wrong. `noteSpeechTranscriberFallback` relies on that
 * difference to choose how loudly to log.
 */
import { existsSync } from 'node:fs'
import { profileSeconds } from '../audio/levels.ts'
import { logger } from '../diagnostics/logger.ts'
import { speechTranscribeBin } from '../runtime/binaries.ts'
import { errorTail } from '../runtime/runChild.ts'
import { runTool } from '../runtime/runTool.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { finiteNumber } from '../shared/finiteNumber.ts'
import { isRecord } from '../shared/isRecord.ts'
import { audibleSegments, type SpeechGate } from './heardLines.ts'

/** The phone app stores its recogniser's transcripts under the same name. */
export const SPEECH_TRANSCRIBER_BACKEND = 'apple-speech'
/**
 * The helper's exit code for "can't be done here"; its stderr then holds the reason, which becomes
 * the error's message.
 */
export const SPEECH_TRANSCRIBER_UNAVAILABLE_EXIT = 2
export const LEADING_CONFIDENCE_WORDS = 7

/** This Mac can't recognise speech by itself, which is no fault. */
export class SpeechTranscriberUnavailableError extends Error {
  override name = 'SpeechTranscriberUnavailableError'
}

interface RecognisedWord {
  text: string
  confidence: number | undefined
  /**
   * Seconds from the start of the file that was heard, not of the recording; undefined when the
   * output gives no usable number.
   */
  start: number | undefined
  end: number | undefined
}

interface RecognisedResult {
  text: string
  words: RecognisedWord[]
  start: number | undefined
  end: number | undefined
}

export interface SpeechTranscriberOutput {
  text: string
  locale: string
  macOSBuild: string
  firstFinalizedText: string | null
  results: RecognisedResult[]
}

/** The readings of all values, or null when one of them can't be read. */
function readAll<Reading>(values: unknown, read: (value: unknown) => Reading | null): Reading[] | null {
  if (!Array.isArray(values)) return null
  // A failed reading is null and is filtered out, so a shorter list means that at least one value
  // was unreadable. An empty list passes.
  const readings = values.map(read).filter((reading) => reading !== null)
  return readings.length === values.length ? readings : null
}

function readWord(word: unknown): RecognisedWord | null {
  if (!isRecord(word) || typeof word.text !== 'string') return null
  return {
    text: word.text,
    confidence: finiteNumber(word.confidence),
    start: finiteNumber(word.start),
    end: finiteNumber(word.end),
  }
}

function readResult(result: unknown): RecognisedResult | null {
  if (!isRecord(result) || typeof result.text !== 'string') return null
  const words = readAll(result.words, readWord)
  // An empty word list is truthy and makes a valid result; null from `readAll` is handed on and
  // makes the whole output unreadable.
  return (
    words && { text: result.text, words, start: finiteNumber(result.start), end: finiteNumber(result.end) }
  )
}

/** Null unless all of it has the agreed form. */
export function parseSpeechTranscriberOutput(raw: string): SpeechTranscriberOutput | null {
  let output: unknown
  try {
    output = JSON.parse(raw)
  } catch {
    return null
  }
  if (!isRecord(output)) return null
  const { text, locale, macOSBuild, firstFinalizedText } = output
  const results = readAll(output.results, readResult)
  // An empty text is accepted, since silence is a valid answer. An empty locale isn't, because the
  // locale becomes part of the model's name.
  if (typeof text !== 'string' || typeof locale !== 'string' || !locale || !results) return null
  return {
    text,
    locale,
    macOSBuild: typeof macOSBuild === 'string' ? macOSBuild : '',
    firstFinalizedText: typeof firstFinalizedText === 'string' ? firstFinalizedText : null,
    results,
  }
}

/**
 * A result without a start is placed at 0 and one without an end gets no length, so untimed text
 * lands at the sample's start. Blank results go before the gate sees them.
 */
export const speechTranscriberSegments = (
  { results }: SpeechTranscriberOutput,
  sampleStartSeconds = 0,
  gate?: SpeechGate,
) =>
  audibleSegments(
    results
      .map(({ text, start = 0, end = start }) => ({ text: text.trim(), start, end }))
      .filter(({ text }) => text),
    sampleStartSeconds,
    gate,
  )

/** How sure the recogniser was of the first words, measured as the phone app does; null when it doesn't say. */
export function leadingWordConfidence(results: readonly RecognisedResult[]) {
  // The first result with text and at least one scored word decides alone: scores aren't gathered
  // across results, so fewer than seven may be averaged. Words without a score don't use up a
  // place among the seven.
  for (const { text, words } of results) {
    const confidences = words
      .flatMap((word) => (word.text.trim() ? (word.confidence ?? []) : []))
      .slice(0, LEADING_CONFIDENCE_WORDS)
    if (text.trim() && confidences.length > 0) {
      return confidences.reduce((sum, confidence) => sum + confidence, 0) / confidences.length
    }
  }
  return null
}

async function recognise(audioPath: string, soundSeconds: number, signal?: AbortSignal) {
  const tool = speechTranscribeBin()
  // Checked before running, so that a missing helper counts as unavailable and not as a crash.
  if (!existsSync(tool)) throw new SpeechTranscriberUnavailableError(`helper not found: ${tool}`)
  const { code, stdout, stderr } = await runTool(tool, [audioPath], { soundSeconds, signal })
  // Must come before the general check for a non-zero code, which would otherwise turn this into
  // an ordinary failure.
  if (code === SPEECH_TRANSCRIBER_UNAVAILABLE_EXIT) {
    throw new SpeechTranscriberUnavailableError(stderr.trim() || 'unavailable')
  }
  if (code !== 0) throw new Error(`speechtranscribe failed (${code}): ${errorTail(stderr)}`)
  const output = parseSpeechTranscriberOutput(stdout.toString('utf8'))
  if (!output) throw new Error('speechtranscribe printed no readable transcript')
  return output
}

/** Has the Mac's own recogniser write down a file that starts at `sampleStartSeconds` of its recording. */
export async function transcribeWithSpeechTranscriber(
  audioPath: string,
  sampleStartSeconds = 0,
  gate?: SpeechGate,
  signal?: AbortSignal,
) {
  const started = Date.now()
  // The gate's levels also tell how long the sound is; without a gate the length is taken from an
  // empty list.
  const output = await recognise(audioPath, profileSeconds(gate?.levelsDbfs ?? []), signal)
  const segments = speechTranscriberSegments(output, sampleStartSeconds, gate)
  return {
    text: segments.map(({ text }) => text).join('\n'),
    segments,
    backend: SPEECH_TRANSCRIBER_BACKEND,
    model: `SpeechTranscriber ${output.locale}`,
    latencyMs: Date.now() - started,
    estimatedCostUsd: 0,
  } as const
}

/**
 * Kept for as long as the module is loaded and keyed by the message, so a second, different reason
 * is still logged.
 */
const reasonsTold = new Set<string>()

/** Says why Whisper hears a spoken take. What this Mac lacks is told once, since it's so for every take. */
export function noteSpeechTranscriberFallback(error: unknown) {
  const reason = errorMessage(error)
  if (!(error instanceof SpeechTranscriberUnavailableError)) {
    logger.warn('transcribe.apple_speech_failed', { reason })
  } else if (!reasonsTold.has(reason)) {
    reasonsTold.add(reason)
    logger.info('transcribe.apple_speech_unavailable', { reason })
  }
}
