/*
 * Turns the rows of a benchmark run into figures for each strategy and each titler, and those into
 * advice in words. Both summaries share the same counting: failures, latency and cost cover all
 * rows they are given, while similarity and token hits cover only rows that have a score. They
 * differ in whose rows they take, as a failed transcription counts against the strategy but
 * against no titler. Recommendations read the summaries alone and leave out whatever had no
 * success, as long as something else had one.
 */
import type { TitleInferenceRow } from '../database/titleInferences.ts'
import { cutText } from '../shared/cutText.ts'
import type { SpeechKind } from '../shared/transcript.ts'
import { SAMPLE_STRATEGIES } from '../transcription/sample.ts'
import { shouldSkipTitleFromTranscript } from '../transcription/transcriptQuality.ts'

/**
 * The benchmark makes rows without these two fields; rows read from the index may carry them.
 */
export type BenchmarkRow = Omit<TitleInferenceRow, 'id' | 'createdAt'>

interface Figures {
  /**
   * Includes the failures, so the successful runs are `n - failures`.
   */
  n: number
  failures: number
  /**
   * The mean of the scored rows alone; 0 can also mean that there were none.
   */
  meanSimilarity: number
  tokenHitRate: number
  meanLatencyMs: number
  totalCostUsd: number
}

interface Example {
  groundTruth: string
  inferred: string
  similarity: number
}

export interface StrategySummary extends Figures {
  strategyId: string
  label: string
  totalSeconds: number
  /**
   * Of the rows that are ready, so failures with their 0 characters don't pull it down.
   */
  meanTranscriptChars: number
  examples: (Example & { transcriptPreview: string })[]
}

export interface ProviderSummary extends Figures {
  provider: string
  /**
   * The models that gave ready answers, without duplicates. Answers that name no model add
   * nothing.
   */
  models: string[]
  /** How many of its answers were to words that aren't to be trusted. */
  titledFromFlaggedTranscript: number
  examples: (Example & { speechKind: SpeechKind })[]
}

export interface BenchmarkRecommendation {
  defaultStrategyId: string
  rationale: string
  spokenHint?: string
  sungHint?: string
  providerRationale?: string
}

/** The kind of words that were heard in each sample by each strategy. */
export class HeardKinds {
  /**
   * Keyed by recording and strategy together, since the same recording may yield speech by one
   * strategy and nothing by another.
   */
  readonly #kinds = new Map<string, SpeechKind>()
  readonly counts: Partial<Record<SpeechKind, number>> = {}

  /**
   * Meant for one call per transcript: a second one for the same pair replaces the kind, but is
   * counted again.
   */
  note({ sourceId, strategyId }: Pick<BenchmarkRow, 'sourceId' | 'strategyId'>, kind: SpeechKind) {
    this.#kinds.set(`${sourceId}:${strategyId}`, kind)
    this.counts[kind] = (this.counts[kind] ?? 0) + 1
  }

  /**
   * A pair that was never noted counts as `empty`.
   */
  of({ sourceId, strategyId }: Pick<BenchmarkRow, 'sourceId' | 'strategyId'>) {
    return this.#kinds.get(`${sourceId}:${strategyId}`) ?? 'empty'
  }
}

const EXAMPLES = 3
const PREVIEW_CHARS = 120

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)
/**
 * Without the check an empty list would give 0 / 0, which is NaN.
 */
const mean = (values: readonly number[]) => (values.length > 0 ? sum(values) / values.length : 0)

const isReady = ({ status }: BenchmarkRow) => status === 'ready'

/** The rows whose title could be compared with the true one. */
const scoredRows = (rows: readonly BenchmarkRow[]) =>
  rows.flatMap((row) => {
    const { groundTruthTitle: groundTruth, inferredTitle: inferred, similarity } = row
    // Similarity is compared with null, not tested for truth, because a score of 0 is a real
    // result and has to lower the mean.
    return isReady(row) && groundTruth && inferred !== null && similarity !== null
      ? [{ row, groundTruth, inferred, similarity }]
      : []
  })

/**
 * The rows are chosen by the caller. Of four rows with one failure and two scores of 0.2 and 0.6,
 * `n` is 4, `failures` 1 and the mean similarity 0.4.
 */
function figuresOf(rows: readonly BenchmarkRow[]): Figures {
  const scored = scoredRows(rows)
  return {
    n: rows.length,
    failures: rows.filter((row) => !isReady(row)).length,
    meanSimilarity: mean(scored.map(({ similarity }) => similarity)),
    tokenHitRate: mean(scored.map(({ row }) => Number(row.tokenHit))),
    meanLatencyMs: mean(rows.map(({ latencyMs }) => latencyMs)),
    totalCostUsd: sum(rows.map(({ estimatedCostUsd }) => estimatedCostUsd)),
  }
}

/** The titles that came nearest, each with what `more` tells of it. */
const bestExamples = <More>(rows: readonly BenchmarkRow[], more: (row: BenchmarkRow) => More) =>
  scoredRows(rows)
    .sort((one, other) => other.similarity - one.similarity)
    .slice(0, EXAMPLES)
    .map(({ row, ...example }) => ({ ...example, ...more(row) }))

/** How good each way to take a sample is, judged by one titler alone. A sample that couldn't be heard counts against it. */
export const summarize = (rows: readonly BenchmarkRow[], baselineProvider: string): StrategySummary[] =>
  SAMPLE_STRATEGIES.map(({ id, label, totalSeconds }) => {
    // Rows without a titler are failed transcriptions. They are kept, or a strategy whose samples
    // can't be heard would look as good as one that works.
    const own = rows.filter(
      ({ strategyId, llmProvider }) =>
        strategyId === id && (llmProvider === null || llmProvider === baselineProvider),
    )
    return {
      strategyId: id,
      label,
      totalSeconds,
      ...figuresOf(own),
      meanTranscriptChars: mean(own.filter(isReady).map(({ transcriptChars }) => transcriptChars)),
      examples: bestExamples(own, ({ transcript }) => ({
        transcriptPreview: cutText(transcript ?? '', PREVIEW_CHARS),
      })),
    }
  })

export const summarizeByProvider = (
  rows: readonly BenchmarkRow[],
  providers: readonly string[],
  heardKinds: HeardKinds,
): ProviderSummary[] =>
  providers.map((provider) => {
    // Failed transcriptions have a null provider and drop out here, so no titler answers for them.
    const own = rows.filter(({ llmProvider }) => llmProvider === provider)
    const ready = own.filter(isReady)
    return {
      provider,
      models: [...new Set(ready.flatMap(({ llmModel }) => llmModel || []))],
      ...figuresOf(own),
      titledFromFlaggedTranscript: ready.filter((row) => shouldSkipTitleFromTranscript(heardKinds.of(row)))
        .length,
      examples: bestExamples(own, (row) => ({ speechKind: heardKinds.of(row) })),
    }
  })

/**
 * False for a summary without rows, too, as 0 is not greater than 0.
 */
const hasSuccess = ({ n, failures }: Figures) => n > failures
const percent = (share: number) => `${Math.round(share * 100)}%`

/** Smaller differences than these are chance. */
const SIMILARITY_NOISE = 0.005
/**
 * In characters of the mean transcript; a difference of exactly 20 still counts as equal.
 */
const TRANSCRIPT_CHARS_NOISE = 20

/**
 * Compares by similarity, then by length of the transcript, then by seconds of sound, then by
 * latency. The first two are subtracted so that more comes first, the last two so that less does.
 * With 0.50 against 0.51 the result is positive and the second one leads.
 */
function betterFirst(one: StrategySummary, other: StrategySummary) {
  const similarity = other.meanSimilarity - one.meanSimilarity
  if (Math.abs(similarity) > SIMILARITY_NOISE) return similarity
  const chars = other.meanTranscriptChars - one.meanTranscriptChars
  if (Math.abs(chars) > TRANSCRIPT_CHARS_NOISE) return chars
  // Latency matters only between strategies of the same length, where the first difference is 0.
  return one.totalSeconds - other.totalSeconds || one.meanLatencyMs - other.meanLatencyMs
}

export function recommend(strategies: readonly StrategySummary[]): BenchmarkRecommendation {
  // The unsorted list is appended as a fallback: if nothing succeeded, its first entry is taken,
  // and only an empty list throws. `filter` makes a new array, so sorting leaves the caller's
  // order alone.
  const [best] = [...strategies.filter(hasSuccess).sort(betterFirst), ...strategies]
  if (!best) throw new Error('There is no strategy to recommend.')
  const similarityOf = ({ meanSimilarity }: StrategySummary) => percent(meanSimilarity)
  // The two hints belong to fixed strategies, whichever one leads. Each is left out if its
  // strategy isn't in the list.
  const spoken = strategies.find(({ strategyId }) => strategyId === 'contiguous_30')
  const sung = strategies.find(({ strategyId }) => strategyId === 'multi_3x15')
  return {
    defaultStrategyId: best.strategyId,
    rationale:
      `${best.label} led with ${similarityOf(best)} mean token Jaccard vs hidden titles and ` +
      `${percent(best.tokenHitRate)} token-hit rate across ${best.n - best.failures} successful runs.`,
    ...(spoken && {
      spokenHint: `Spoken notes: ${spoken.label} is a good cost/latency default (${similarityOf(spoken)} similarity).`,
    }),
    ...(sung && {
      sungHint: `Sung/mixed: ${sung.label} spreads coverage when lyrics appear mid-take (${similarityOf(sung)} similarity).`,
    }),
  }
}

/**
 * In percentage points, so a gap of 1.9 is noise and one of 2.0 is a lead.
 */
const PROVIDER_NOISE_POINTS = 2

/** Null with fewer than two titlers to compare. */
export function recommendProvider(providers: readonly ProviderSummary[]) {
  // Titlers that only failed are not compared. Those with equal similarity keep the order in which
  // they were passed.
  const [best, next] = providers
    .filter(hasSuccess)
    .sort((one, other) => other.meanSimilarity - one.meanSimilarity)
  if (!best || !next) return null
  // Not negative, as the list is sorted: 0.75 and 0.5 give 25 points.
  const points = (best.meanSimilarity - next.meanSimilarity) * 100
  const gap = `${points.toFixed(1)}pp`
  const verdict =
    points < PROVIDER_NOISE_POINTS
      ? `within noise of ${next.provider} (${gap}) — pick on cost and privacy, not quality`
      : `ahead of ${next.provider} by ${gap}`
  return `${best.provider} led at ${percent(best.meanSimilarity)} mean similarity, ${verdict}.`
}
