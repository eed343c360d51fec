import { finiteNumber } from '../shared/finiteNumber.ts'
import { isRecord } from '../shared/isRecord.ts'
import type { TranscriptSegment } from '../shared/transcript.ts'
import { audibleSegments, type SpeechGate } from './heardLines.ts'
import { stripMajorityWrappingQuotes, stripWrappingQuotes } from './quotes.ts'

/** Sung words are harder to hear, so lyrics are believed with less confidence. */
export type TranscribeMode = 'speech' | 'lyrics'

export const NO_SPEECH_PROB_THRESHOLD = 0.6
export const LYRICS_NO_SPEECH_PROB_THRESHOLD = 0.9
export const AVG_LOGPROB_THRESHOLD = -1
export const LYRICS_AVG_LOGPROB_THRESHOLD = -1.5
export const MEAN_TOKEN_PROB_THRESHOLD = 0.35
export const LYRICS_MEAN_TOKEN_PROB_THRESHOLD = 0.22

type Fields = Record<string, unknown>

const recordsIn = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isRecord) : [])
const textIn = (value: unknown) => (typeof value === 'string' ? value : '')

/** Null for output that is plain text. */
function readOutput(raw: string): Fields | null {
  try {
    // whisper-cli writes a tab or line break within a line as it is, which JSON doesn't allow.
    const output: unknown = JSON.parse(raw.replace(/\p{Cc}/gu, ' '))
    return isRecord(output) ? output : {}
  } catch {
    // Half a file of JSON must not become somebody's lyrics.
    if (raw.trimStart().startsWith('{')) throw new Error('The speech model left no readable transcript')
    return null
  }
}

const SOUND_MARKER = /[[(](?:blank_audio|silence|music|inaudible|noise|sound)[\])]/gi
const EVENT_MARKER = /\*[a-z]+(?: [a-z]+){0,2}\*/gi

/** Takes out what the model says of sounds that aren't words: `[BLANK_AUDIO]`, `(music)`, `*guitar playing*`. */
const spokenText = (text: unknown) =>
  textIn(text).replace(SOUND_MARKER, ' ').replace(EVENT_MARKER, ' ').replace(/\s+/g, ' ').trim()

/** How sure the model was of its words; null when it doesn't say. */
export function meanTokenProbability(tokens: unknown) {
  const probabilities = recordsIn(tokens)
    // Such as [_BEG_]: times and other marks, not words.
    .filter(({ text }) => !textIn(text).startsWith('[_'))
    .flatMap(({ p }) => finiteNumber(p) ?? [])
  if (probabilities.length === 0) return null
  return probabilities.reduce((sum, probability) => sum + probability, 0) / probabilities.length
}

function transcriptOf(segments: readonly TranscriptSegment[], mode: TranscribeMode) {
  const heard = segments.map(({ text }) => text)
  const texts = mode === 'lyrics' ? stripMajorityWrappingQuotes(heard) : heard
  return {
    text: texts.join('\n'),
    segments: segments.map((segment, index) => ({ ...segment, text: texts[index] ?? segment.text })),
  }
}

/** Reads the full JSON of `whisper-cli`. */
export function parseWhisperCppJson(
  raw: string,
  sampleStartSeconds: number,
  gate: SpeechGate,
  mode: TranscribeMode,
) {
  const output = readOutput(raw)
  if (!output) return { text: raw.trim(), segments: [] }
  const surest = mode === 'lyrics' ? LYRICS_MEAN_TOKEN_PROB_THRESHOLD : MEAN_TOKEN_PROB_THRESHOLD
  const lines = recordsIn(output.transcription)
    .filter(({ tokens }) => (meanTokenProbability(tokens) ?? 1) >= surest)
    .map(({ text, offsets }) => {
      const { from, to } = isRecord(offsets) ? offsets : {}
      const start = finiteNumber(from) ?? 0
      return { text: spokenText(text), start: start / 1000, end: (finiteNumber(to) ?? start) / 1000 }
    })
    .filter(({ text }) => text)
  return transcriptOf(audibleSegments(lines, sampleStartSeconds, gate), mode)
}

/** The segments of the reference tool that are words, as far as it can tell. */
export function filterWhisperSegments(
  segments: readonly Fields[],
  sampleStartSeconds: number,
  gate: SpeechGate,
  mode: TranscribeMode,
) {
  const [mostSilence, leastSure] =
    mode === 'lyrics'
      ? [LYRICS_NO_SPEECH_PROB_THRESHOLD, LYRICS_AVG_LOGPROB_THRESHOLD]
      : [NO_SPEECH_PROB_THRESHOLD, AVG_LOGPROB_THRESHOLD]
  const lines = segments
    .filter(
      ({ no_speech_prob, avg_logprob }) =>
        (finiteNumber(no_speech_prob) ?? 0) <= mostSilence && (finiteNumber(avg_logprob) ?? 0) >= leastSure,
    )
    .map((segment) => {
      const start = finiteNumber(segment.start) ?? 0
      return { text: spokenText(segment.text), start, end: finiteNumber(segment.end) ?? start }
    })
    .filter(({ text }) => text)
  return audibleSegments(lines, sampleStartSeconds, gate)
}

/** Reads the JSON of the reference tool. */
export function parseWhisperJson(
  raw: string,
  sampleStartSeconds: number,
  gate: SpeechGate,
  mode: TranscribeMode,
) {
  const output = readOutput(raw)
  if (!output) return { text: raw.trim(), segments: [] }
  const segments = recordsIn(output.segments)
  // The text as a whole still holds what the segments lose here, so it serves only where there are none.
  if (segments.length > 0) {
    return transcriptOf(filterWhisperSegments(segments, sampleStartSeconds, gate, mode), mode)
  }
  const text = spokenText(output.text)
  return { text: mode === 'lyrics' ? stripWrappingQuotes(text) : text, segments: [] }
}

/** The words of a short command, which has no lines to time and nothing to be sung. */
export function parseCommandJson(raw: string) {
  const output = readOutput(raw)
  if (!output) return spokenText(raw)
  return spokenText(
    recordsIn(output.transcription)
      .map(({ text }) => textIn(text))
      .join(' '),
  )
}
