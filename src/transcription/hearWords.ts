/*
 * Gets the words of a take, either from the transcript Voice Memos embedded in the recording or by
 * cutting sound out of it and running a speech model. The caller tries readEmbeddedWords first and
 * listens with hearWords when that gives null. Both judge the words by heardWindow and the take's
 * acoustic hints, and return one shape that can be stored. findWords also reads isPartial of the
 * window before it lets a new hearing replace stored words.
 */
import { durationOr30, windowLength } from '../audio/duration.ts'
import type { MachineTranscript } from '../database/machineTranscripts.ts'
import { textOf } from '../database/transcripts.ts'
import { logger } from '../diagnostics/logger.ts'
import type { Edition } from '../shared/edition.ts'
import { embeddedTranscriptSegments, readEmbeddedTranscriptFile } from '../voice-memos/embeddedTranscript.ts'
import { collapseRepeatedLines, collapseRepeatedSegments } from './repeatedLines.ts'
import {
  cleanupSampleBundle,
  DEFAULT_TITLE_SAMPLE_SECONDS,
  extractFullAudioForTranscription,
  extractSampleBundle,
  sampleStartSeconds,
  TITLE_SAMPLE_STRATEGY,
} from './sample.ts'
import type { Take, TakeWords } from './take.ts'
import { resolveTranscriptSegments } from './timedLines.ts'
import { transcribeAudioSample, transcribeModeForStyle } from './transcribe.ts'
import { assessTranscriptQuality, shouldSkipTitleFromTranscript } from './transcriptQuality.ts'

export const EMBEDDED_TRANSCRIPT_BACKEND = 'apple-voice-memos'
/** Fewer are mostly noise taken for speech. */
const MIN_EMBEDDED_TRANSCRIPT_WORDS = 3

export type HeardWords = MachineTranscript & TakeWords

/** Memos at work are spoken, whatever they sound like. */
export const transcribeModeFor = (contentStyle: string | null, edition: Edition) =>
  edition === 'work' ? 'speech' : transcribeModeForStyle(contentStyle)

/** The part of a take that its words will stand for. */
export function heardWindow({
  durationSeconds,
  fullTranscript,
}: Pick<Take, 'durationSeconds' | 'fullTranscript'>) {
  const takeSeconds = durationOr30(durationSeconds)
  // All of the take is meant, so it isn't partial even when its length is unknown.
  if (fullTranscript) return { sampleStartSeconds: 0, sampleSeconds: takeSeconds, isPartial: false }
  const start = sampleStartSeconds(takeSeconds, DEFAULT_TITLE_SAMPLE_SECONDS)
  const sampleSeconds = windowLength(DEFAULT_TITLE_SAMPLE_SECONDS, start, takeSeconds)
  // A take whose length nobody knows may go on for long.
  const isPartial = !durationSeconds || takeSeconds > sampleSeconds + 0.5
  // Half a second over doesn't count: with a window of 45 s a take of 45.4 s is whole, one of 45.6
  // s is partial.
  return { sampleStartSeconds: start, sampleSeconds, isPartial }
}

/** What Voice Memos wrote down itself, where it can be used: nobody needs to hear the take again then. */
export async function readEmbeddedWords(take: Take): Promise<HeardWords | null> {
  const { sourceId, hints, edition } = take
  // Anything but speech is left to hearWords, which passes the same mode on to the model.
  if (transcribeModeFor(hints.contentStyle, edition) !== 'speech') return null
  const embedded = await readEmbeddedTranscriptFile(take.resolvedBackupPath)
  if (!embedded || embedded.words.length < MIN_EMBEDDED_TRANSCRIPT_WORDS) return null
  const { locale, words } = embedded
  const segments = embeddedTranscriptSegments(words)
  const text = textOf(segments)
  // Voice Memos wrote down the whole take, so the window is whole even when only a sample was
  // asked for.
  const window = heardWindow({ ...take, fullTranscript: true })
  const { speechKind } = assessTranscriptQuality({ text, ...window, ...hints })
  // Words that would get no title don't count as found: null makes findWords listen for itself.
  if (shouldSkipTitleFromTranscript(speechKind)) return null
  logger.info('transcribe.embedded_used', {
    sourceId: sourceId.slice(0, 16),
    locale,
    wordCount: words.length,
  })
  return {
    sourceId,
    text,
    segments,
    words,
    speechKind,
    ...window,
    transcribeBackend: EMBEDDED_TRANSCRIPT_BACKEND,
    transcribeModel: `SpeechTranscriber ${locale}`,
    status: 'ready',
    error: null,
  }
}

async function extractSound(take: Take, signal: AbortSignal | undefined) {
  const { resolvedBackupPath, durationSeconds } = take
  if (take.fullTranscript) {
    return extractFullAudioForTranscription(resolvedBackupPath, durationSeconds, signal)
  }
  const bundle = await extractSampleBundle(resolvedBackupPath, durationSeconds, TITLE_SAMPLE_STRATEGY, signal)
  // The length is the take's own here, perhaps null; the full cut brings one that was measured if
  // need be.
  return { ...bundle, takeSeconds: durationSeconds }
}

export interface Hearing {
  /** Called once the sound is ready. */
  onTranscribing: () => void
  /**
   * May be undefined but must be passed, so a caller can't leave it out unawares.
   */
  signal: AbortSignal | undefined
}

export async function hearWords(take: Take, { onTranscribing, signal }: Hearing): Promise<HeardWords> {
  const { sourceId, hints, edition } = take
  // Outside the try: when this fails there is no bundle to remove.
  const bundle = await extractSound(take, signal)
  try {
    onTranscribing()
    const heard = await transcribeAudioSample(bundle.combinedPath, {
      startSeconds: bundle.samples[0]?.startSeconds ?? 0,
      mode: transcribeModeFor(hints.contentStyle, edition),
      signal,
    })
    const text = collapseRepeatedLines(heard.text)
    const whisperSegments = collapseRepeatedSegments(heard.segments)
    // Goes by the bundle's length, since a full cut can know it where the take doesn't.
    const window = heardWindow({ ...take, durationSeconds: bundle.takeSeconds })
    return {
      sourceId,
      text,
      segments: resolveTranscriptSegments({ text, ...window, whisperSegments }),
      // Of the text as it was heard: collapsed, a loop looks like speech.
      speechKind: assessTranscriptQuality({ text: heard.text, ...window, ...hints }).speechKind,
      ...window,
      transcribeBackend: heard.backend,
      transcribeModel: heard.model,
      status: 'ready',
      error: null,
    }
  } finally {
    // Runs also when transcribing fails or is cancelled, so the cut sound doesn't pile up on disk.
    cleanupSampleBundle(bundle)
  }
}
