/*
 * Compares ways to cut a sample from a recording, and titlers that name it from the words heard,
 * with the titles that the owners gave. The run picks named and unnamed recordings, then draws
 * rows one at a time from a generator that transcribes each sample once per strategy and hands the
 * same words to the titlers in turn. A failure to hear or to name becomes a row as well, so the
 * run goes on. The summaries have to wait for the last row, because the generator fills the shared
 * `HeardKinds` while it runs.
 */
import { join } from 'node:path'
import {
  clearTitleInferences,
  insertTitleInference,
  listTitleInferences,
} from '../database/titleInferences.ts'
import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import { replaceFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_CACHE_DIR } from '../filesystem/paths.ts'
import { listEverything } from '../library/library.ts'
import { loadLocalEnv, whisperModel } from '../settings/env.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { SAMPLE_STRATEGIES, type SampleStrategy } from '../transcription/sample.ts'
import { SyncedStoreSource } from '../voice-memos/syncedStore.ts'
import { availableTitleProviders, type TitleProvider } from './askTitleModel.ts'
import { type BenchmarkSample, pickGenericSamples, pickStratifiedSemantic } from './benchmarkSamples.ts'
import {
  type BenchmarkRecommendation,
  type BenchmarkRow,
  HeardKinds,
  type ProviderSummary,
  recommend,
  recommendProvider,
  type StrategySummary,
  summarize,
  summarizeByProvider,
} from './benchmarkSummary.ts'
import { type MadeTitle, type SampleWords, titlersWith, transcribeSample } from './benchmarkTitlers.ts'
import { hasTokenHit, titleSimilarity } from './score.ts'

export interface TitleBenchmarkOptions {
  /**
   * Nine if left out; 0 picks no named recordings.
   */
  semanticLimit?: number | undefined
  genericLimit?: number | undefined
  /** The ids of those to run. */
  strategies?: readonly string[] | undefined
  /**
   * The first one is the baseline by which the strategies are judged.
   */
  providers?: readonly TitleProvider[] | undefined
  /** Off, the index stays as it is. */
  persist?: boolean | undefined
  outPath?: string | undefined
}

export interface TitleBenchmarkReport {
  ranAt: string
  /**
   * Counts samples, not rows: a sample gives a row for each pair of strategy and titler, or a
   * single one for a strategy by which it couldn't be heard.
   */
  cohortSize: number
  semanticCount: number
  genericCount: number
  baselineProvider: string
  strategies: StrategySummary[]
  providers: ProviderSummary[]
  speechKinds: HeardKinds['counts']
  recommendation: BenchmarkRecommendation
  rows: readonly BenchmarkRow[]
}

/**
 * A generic sample gets null for its title, which keeps its placeholder out of the scores.
 */
const rowStart = ({ sourceId, groundTruthTitle, cohort }: BenchmarkSample, { id }: SampleStrategy) => ({
  sourceId,
  strategyId: id,
  groundTruthTitle: cohort === 'semantic' ? groundTruthTitle : null,
})

/**
 * With a null provider the failure lies in the hearing and counts against the strategy; with a
 * named one it counts against that titler. `sampleSeconds` is the length the strategy asks for,
 * since there may be no words to take it from.
 */
const failedRow = (
  sample: BenchmarkSample,
  strategy: SampleStrategy,
  failure: { provider: string | null; latencyMs: number; error: unknown },
): BenchmarkRow => ({
  ...rowStart(sample, strategy),
  inferredTitle: null,
  transcript: null,
  sampleSeconds: strategy.totalSeconds,
  transcribeBackend: 'whisper_local',
  transcribeModel: whisperModel(),
  llmProvider: failure.provider,
  llmModel: null,
  similarity: null,
  tokenHit: null,
  transcriptChars: 0,
  latencyMs: failure.latencyMs,
  estimatedCostUsd: 0,
  status: 'failed',
  error: errorMessage(failure.error),
})

/**
 * A titler may answer without a title. Such a row is still `ready`, but has no similarity and no
 * token hit, so it lowers no mean.
 */
function readyRow(
  sample: BenchmarkSample,
  strategy: SampleStrategy,
  words: SampleWords,
  provider: string,
  made: MadeTitle,
): BenchmarkRow {
  const start = rowStart(sample, strategy)
  // Both titles or `false`, so that the two scores below are either both computed or both null.
  const pair =
    start.groundTruthTitle !== null && made.title !== null && ([start.groundTruthTitle, made.title] as const)
  return {
    ...start,
    inferredTitle: made.title,
    transcript: words.text,
    sampleSeconds: words.sampleSeconds,
    transcribeBackend: words.backend,
    transcribeModel: words.model,
    llmProvider: provider,
    llmModel: made.model,
    similarity: pair ? titleSimilarity(...pair) : null,
    tokenHit: pair ? hasTokenHit(...pair) : null,
    transcriptChars: words.text.length,
    // Each titler is billed for the words, as if it had been the only one.
    latencyMs: words.transcribeMs + made.latencyMs,
    estimatedCostUsd: words.estimatedCostUsd + made.estimatedCostUsd,
    status: 'ready',
    error: null,
  }
}

function titlerLine({ llmProvider, status, inferredTitle, similarity, latencyMs }: BenchmarkRow) {
  // A similarity of 0 is printed as 0.00; only a missing one is n/a.
  const nearness = similarity === null ? 'n/a' : similarity.toFixed(2)
  return `  → ${llmProvider}: ${status} title="${inferredTitle ?? ''}" sim=${nearness} ${latencyMs}ms`
}

/** Hears each sample once for each strategy and has every titler name it, one after the other. */
async function* benchmarkRows(
  samples: readonly BenchmarkSample[],
  strategies: readonly SampleStrategy[],
  titlers: ReturnType<typeof titlersWith>,
  heardKinds: HeardKinds,
): AsyncGenerator<BenchmarkRow> {
  // Goes through the strategies of one sample before the next sample: two samples and three
  // strategies give six tasks, the first three for the first sample.
  const tasks = samples.flatMap((sample) => strategies.map((strategy) => ({ sample, strategy })))
  for (const [at, { sample, strategy }] of tasks.entries()) {
    const { cohort, sourceId, groundTruthTitle } = sample
    console.error(
      `[${at + 1}/${tasks.length}] ${cohort} ${sourceId.slice(0, 8)}… strategy=${strategy.id} truth="${groundTruthTitle}"`,
    )
    let words: SampleWords
    try {
      words = await transcribeSample(sample, strategy)
    } catch (error) {
      console.error(`  → transcribe failed: ${errorMessage(error)}`)
      // One row stands for the failure, however many titlers there are, because none of them got
      // words to name.
      yield failedRow(sample, strategy, { provider: null, latencyMs: 0, error })
      continue
    }
    const { text, speechKind, transcribeMs } = words
    // Noted before the titlers run and once for each transcript, so two titlers don't double the
    // counts.
    heardKinds.note({ sourceId, strategyId: strategy.id }, speechKind)
    console.error(`  transcript: ${text.length} chars, kind=${speechKind}, ${transcribeMs}ms`)
    for (const [provider, titler] of titlers) {
      const startedAt = Date.now()
      // The second handler turns a titler's rejection into a failed row, with the time until it
      // gave up. It doesn't cover an error in `readyRow`, which would end the run.
      const row = await titler(words, sample).then(
        (made) => readyRow(sample, strategy, words, provider, made),
        (error) => failedRow(sample, strategy, { provider, latencyMs: Date.now() - startedAt, error }),
      )
      console.error(titlerLine(row))
      // The generator waits here until the caller has stored the row, and only then asks the next
      // titler.
      yield row
    }
  }
}

/**
 * Measures which part of a recording and which titler come nearest to the titles that its owner chose. A run takes the
 * place of the one before.
 */
export async function runTitleBenchmark(
  options: TitleBenchmarkOptions = {},
  withIndex: WithIndex = libraryIndex,
): Promise<TitleBenchmarkReport> {
  loadLocalEnv()
  const {
    semanticLimit = 9,
    genericLimit = 3,
    providers = availableTitleProviders(),
    persist = true,
  } = options
  const { outPath = join(WORKBENCH_CACHE_DIR, 'title-benchmark-latest.json') } = options
  // Without the option all strategies run; with an empty list none does. Unknown ids are ignored,
  // and the order is that of `SAMPLE_STRATEGIES`, not of the option.
  const strategies = SAMPLE_STRATEGIES.filter(({ id }) => options.strategies?.includes(id) ?? true)
  const [baselineProvider] = providers
  // Thrown before the index is cleared, so the rows of the last run survive.
  if (!baselineProvider) {
    throw new Error('No title provider available: download the title model first (Settings › General).')
  }
  const ranAt = new Date().toISOString()
  // May hold more than the providers: for `local` alone the run also tests `local-refrain`.
  const titlers = titlersWith(providers)
  console.error(`Providers under test: ${[...titlers.keys()].join(', ')}`)
  const recordings = await listEverything(new SyncedStoreSource())
  const semantic = pickStratifiedSemantic(recordings, semanticLimit)
  const generic = pickGenericSamples(recordings, genericLimit)
  const samples = [...semantic, ...generic]

  // Cleared only after the recordings were listed, so that a failure there costs no earlier
  // results.
  if (persist) withIndex(clearTitleInferences)
  const heardKinds = new HeardKinds()
  const rows: BenchmarkRow[] = []
  for await (const row of benchmarkRows(samples, strategies, titlers, heardKinds)) {
    rows.push(row)
    // Stored one by one, so a run that breaks off leaves the rows made so far.
    if (persist) withIndex((index) => insertTitleInference(index, row))
  }

  // The summaries use the rows in memory, so they come out the same without persistence.
  const byStrategy = summarize(rows, baselineProvider)
  const byProvider = summarizeByProvider(rows, [...titlers.keys()], heardKinds)
  const providerRationale = recommendProvider(byProvider)
  const report: TitleBenchmarkReport = {
    ranAt,
    cohortSize: samples.length,
    semanticCount: semantic.length,
    genericCount: generic.length,
    baselineProvider,
    strategies: byStrategy,
    providers: byProvider,
    speechKinds: heardKinds.counts,
    recommendation: { ...recommend(byStrategy), ...(providerRationale && { providerRationale }) },
    rows: persist ? withIndex(listTitleInferences) : rows,
  }
  replaceFile(outPath, JSON.stringify(report, null, 2))
  console.error(`Wrote report: ${outPath}`)
  return report
}
