/*
 * Turns a benchmark sample into words and offers the titlers that are to be compared on them.
 * `transcribeSample` cuts and transcribes the audio and judges what kind of speech it holds; each
 * `Titler` then gets that result together with the sample. `titlersWith` binds a titler to each
 * given provider and puts the local refrain search before them.
 */
import type { SpeechKind } from '../shared/transcript.ts'
import { cleanupSampleBundle, extractSampleBundle, type SampleStrategy } from '../transcription/sample.ts'
import { type TranscriptionResult, transcribeAudioSample } from '../transcription/transcribe.ts'
import { assessTranscriptQuality } from '../transcription/transcriptQuality.ts'
import { inferTitleFromTranscript, noteTitleModelActivity, type TitleProvider } from './askTitleModel.ts'
import type { BenchmarkSample } from './benchmarkSamples.ts'
import { LOCAL_REFRAIN_PROVIDER, REFRAIN_ALGORITHM_VERSION } from './refrain.ts'
import { sureRefrainTitle } from './refrainTitle.ts'

/** The words of a sample, which all titlers get alike. */
export interface SampleWords
  extends Pick<TranscriptionResult, 'text' | 'backend' | 'model' | 'estimatedCostUsd'> {
  sampleSeconds: number
  transcribeMs: number
  speechKind: SpeechKind
}

export async function transcribeSample(
  { audioPath, durationSeconds }: BenchmarkSample,
  strategy: SampleStrategy,
): Promise<SampleWords> {
  // The clock starts before the sample is cut, so `transcribeMs` covers cutting, transcribing and
  // judging the words.
  const startedAt = Date.now()
  const bundle = await extractSampleBundle(audioPath, durationSeconds, strategy)
  try {
    const { text, backend, model, estimatedCostUsd } = await transcribeAudioSample(bundle.combinedPath)
    const sampleSeconds = bundle.totalSampleSeconds
    const { speechKind } = assessTranscriptQuality({ text, sampleSeconds })
    const transcribeMs = Date.now() - startedAt
    return { text, backend, model, estimatedCostUsd, sampleSeconds, transcribeMs, speechKind }
  } finally {
    // Also runs when transcribing fails. The extraction stands before the `try`, so `bundle` is
    // set whenever this line is reached.
    cleanupSampleBundle(bundle)
  }
}

export interface MadeTitle {
  /** Null when the titler would rather say nothing. */
  title: string | null
  model: string | null
  latencyMs: number
  estimatedCostUsd: number
}

type Titler = (words: SampleWords, sample: BenchmarkSample) => Promise<MadeTitle>

async function titleFromLocalRefrain({ text, speechKind }: SampleWords): Promise<MadeTitle> {
  const startedAt = Date.now()
  // Nobody has listened whether these words are sung, so good ones count as speech, which has no refrain.
  const title = sureRefrainTitle({ text, speechKind: speechKind === 'speech' ? null : speechKind })
  // Without a title no model is named either, but the time spent searching is still told.
  const model = title === null ? null : REFRAIN_ALGORITHM_VERSION
  return { title, model, latencyMs: Date.now() - startedAt, estimatedCostUsd: 0 }
}

const titleFrom =
  (provider: TitleProvider): Titler =>
  async ({ text }, { durationSeconds }) => {
    try {
      // Without `await` the `finally` would run as soon as the question is sent, and the activity
      // would be noted before the answer is there. A failed question counts as activity, too.
      return await inferTitleFromTranscript({ transcript: text, durationSeconds }, { provider })
    } finally {
      noteTitleModelActivity()
    }
  }

/** All that are compared, by their names, in the order in which they're asked. */
export const titlersWith = (providers: readonly TitleProvider[]): ReadonlyMap<string, Titler> =>
  new Map<string, Titler>([
    [LOCAL_REFRAIN_PROVIDER, titleFromLocalRefrain],
    ...providers.map((provider) => [provider, titleFrom(provider)] as const),
  ])
