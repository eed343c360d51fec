/*
 * Turns a command line into benchmark options, runs the benchmark and prints its summary as one
 * JSON object. Options are gathered from left to right into a single object, which the benchmark
 * receives whole. Its figures are then rounded for reading, and provider and strategy rows are
 * copied field by field, so a new field in the report stays out of the output until it is added
 * here.
 */
import { TITLE_PROVIDERS, type TitleProvider } from '../title/askTitleModel.ts'
import { runTitleBenchmark, type TitleBenchmarkOptions } from '../title/benchmark.ts'
import type { ProviderSummary, StrategySummary } from '../title/benchmarkSummary.ts'

const QUICK: TitleBenchmarkOptions = {
  semanticLimit: 6,
  genericLimit: 2,
  strategies: ['contiguous_15', 'contiguous_30', 'contiguous_60', 'multi_3x15'],
}

/**
 * The list is widened to plain strings because includes would otherwise accept nothing but a known
 * provider as its argument.
 */
const isProvider = (name: string): name is TitleProvider =>
  (TITLE_PROVIDERS as readonly string[]).includes(name)

const listed = (value: string) =>
  value
    .split(',')
    .map((item) => item.trim())
    .filter(Boolean)

/**
 * One unknown name rejects the whole list, before the benchmark starts. The final filter drops
 * nothing at that point and serves to narrow the type.
 */
function readProviders(value: string) {
  const names = listed(value)
  const unknown = names.filter((name) => !isProvider(name))
  if (unknown.length > 0) {
    throw new Error(`Unknown provider(s): ${unknown.join(', ')}. Valid: ${TITLE_PROVIDERS.join(', ')}`)
  }
  return names.filter(isProvider)
}

/**
 * Each reader returns just the fields that it sets, so spreading its result leaves earlier options
 * alone.
 */
const VALUES: Record<string, (value: string) => TitleBenchmarkOptions> = {
  '--semantic': (value) => ({ semanticLimit: Number(value) }),
  '--generic': (value) => ({ genericLimit: Number(value) }),
  '--strategies': (value) => ({ strategies: listed(value) }),
  '--providers': (value) => ({ providers: readProviders(value) }),
}

/** A later option wins. Anything unknown is passed over. */
function readArguments(args: readonly string[]) {
  let options: TitleBenchmarkOptions = {}
  for (let at = 0; at < args.length; at++) {
    const name = args[at] ?? ''
    const value = args[at + 1]
    // The preset replaces the limits and strategies given before it, and those given after it
    // replace the preset's: "--semantic 1 --quick" ends with 6, "--quick --semantic 1" with 1. It
    // has no entry in VALUES, so the loop then moves on by one.
    if (name === '--quick') options = { ...options, ...QUICK }
    const read = VALUES[name]
    // An option whose value is missing or empty changes nothing, and the next argument is read as
    // a name again.
    if (!read || !value) continue
    options = { ...options, ...read(value) }
    // Steps over the value just used, so that it isn't taken for an option's name.
    at++
  }
  return options
}

/**
 * Going back to a number drops trailing zeros: 0.66667 to three decimals gives 0.667, and 0 stays
 * 0 instead of "0.000".
 */
const rounded = (value: number, decimals: number) => Number(value.toFixed(decimals))

const providerEntry = (summary: ProviderSummary) => ({
  provider: summary.provider,
  models: summary.models,
  meanSimilarity: rounded(summary.meanSimilarity, 3),
  tokenHitRate: rounded(summary.tokenHitRate, 3),
  meanLatencyMs: Math.round(summary.meanLatencyMs),
  totalCostUsd: rounded(summary.totalCostUsd, 4),
  titledFromFlaggedTranscript: summary.titledFromFlaggedTranscript,
  failures: summary.failures,
  n: summary.n,
})

const strategyEntry = (summary: StrategySummary) => ({
  id: summary.strategyId,
  label: summary.label,
  meanSimilarity: rounded(summary.meanSimilarity, 3),
  tokenHitRate: rounded(summary.tokenHitRate, 3),
  meanTranscriptChars: Math.round(summary.meanTranscriptChars),
  meanLatencyMs: Math.round(summary.meanLatencyMs),
  totalCostUsd: rounded(summary.totalCostUsd, 4),
  failures: summary.failures,
  n: summary.n,
})

/** Compares titlers on recordings whose titles are known, and prints how they did. */
export async function runTitleBenchmarkCommand(args: string[]) {
  const { ranAt, cohortSize, semanticCount, genericCount, baselineProvider, speechKinds, ...report } =
    await runTitleBenchmark(readArguments(args))
  // JSON keeps the order in which the keys are set, so the facts about the run are printed ahead
  // of the recommendation and the two lists.
  const facts = { ranAt, cohortSize, semanticCount, genericCount, baselineProvider, speechKinds }
  const summary = {
    ...facts,
    recommendation: report.recommendation,
    providers: report.providers.map(providerEntry),
    strategies: report.strategies.map(strategyEntry),
  }
  console.log(JSON.stringify(summary, null, 2))
}
