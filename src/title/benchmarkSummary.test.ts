/*
 * Checks how benchmark rows turn into figures, and figures into a recommendation. Each test builds
 * its rows from one scored row with small differences, so that the expected means can be worked
 * out by hand. Most figures differ in which rows they count, and the tests mix failed, silent and
 * unscored rows to keep those sets apart.
 */
import { expect, test } from 'vitest'
import {
  type BenchmarkRow,
  HeardKinds,
  recommend,
  recommendProvider,
  summarize,
  summarizeByProvider,
} from './benchmarkSummary.ts'

/**
 * The defaults describe a titled and scored answer by `local`; `differences` come last and so
 * override them.
 */
const row = (differences: Partial<BenchmarkRow>): BenchmarkRow => ({
  sourceId: 'memo',
  strategyId: 'contiguous_15',
  groundTruthTitle: 'River',
  inferredTitle: 'River in May',
  transcript: 'We walked down to the river',
  sampleSeconds: 15,
  transcribeBackend: 'whisper_cpp',
  transcribeModel: 'tiny',
  llmProvider: 'local',
  llmModel: 'model',
  similarity: 0.5,
  tokenHit: true,
  transcriptChars: 27,
  latencyMs: 100,
  estimatedCostUsd: 0,
  status: 'ready',
  error: null,
  ...differences,
})

const FAILED = { status: 'failed', inferredTitle: null, similarity: null, tokenHit: null } as const
/**
 * Stays `ready`, unlike a failure: the titler answered, but gave no title.
 */
const ABSTAINED = { inferredTitle: null, similarity: null, tokenHit: null, llmModel: null }

// Three of the four rows count: the two by `local` and the one that nobody could name because it
// wasn't heard. Only the first has a similarity, so the mean stays 0.5.
test('a strategy answers for what could not be heard, but not for other titlers', () => {
  const [summary, unused] = summarize(
    [
      row({}),
      row({ groundTruthTitle: null, similarity: null, tokenHit: null, latencyMs: 400 }),
      row({ ...FAILED, llmProvider: null, latencyMs: 0 }),
      row({ ...FAILED, llmProvider: 'other' }),
    ],
    'local',
  )
  expect(summary).toMatchObject({
    ...{ strategyId: 'contiguous_15', n: 3, failures: 1, meanSimilarity: 0.5, tokenHitRate: 1 },
    ...{ meanTranscriptChars: 27, examples: [{ groundTruth: 'River', inferred: 'River in May' }] },
  })
  // The failed row takes part with 0 ms: 100 + 400 + 0, divided by three.
  expect(summary?.meanLatencyMs).toBeCloseTo(500 / 3, 6)
  // A strategy without rows still gets a summary, with zeros instead of NaN.
  expect(unused).toMatchObject({ strategyId: 'contiguous_30', n: 0, meanSimilarity: 0, examples: [] })
})

test('a titler that says nothing is counted, but not marked', () => {
  const kinds = new HeardKinds()
  kinds.note({ sourceId: 'loop', strategyId: 'contiguous_15' }, 'hallucinated')
  kinds.note({ sourceId: 'memo', strategyId: 'contiguous_15' }, 'speech')
  // The silent answer raises `n` to 2 but leaves the mean at 0.5, not 0.25. The last row has no
  // titler, so it belongs to neither summary.
  const rows = [row({}), row({ ...ABSTAINED, sourceId: 'loop' }), row({ ...FAILED, llmProvider: null })]
  expect(summarizeByProvider(rows, ['local', 'other'], kinds)).toMatchObject([
    {
      ...{ provider: 'local', models: ['model'], n: 2, failures: 0, meanSimilarity: 0.5 },
      ...{ titledFromFlaggedTranscript: 1, examples: [{ speechKind: 'speech' }] },
    },
    { provider: 'other', n: 0 },
  ])
})

// The other strategy has 0.5 and 27 characters. A lead of 0.01 decides at once; 0.004 is too
// small, so the characters are compared. 48 are 21 more and decide, but 47 are only 20 more, which
// leaves it to the shorter sample.
test.each([
  ['the nearer titles', { similarity: 0.51 }, 'contiguous_60'],
  ['with titles as near, more words', { similarity: 0.504, transcriptChars: 48 }, 'contiguous_60'],
  ['with as many words, less sound', { similarity: 0.504, transcriptChars: 47 }, 'contiguous_15'],
])('what recommends a strategy: %s', (_, differences, best) => {
  const rows = [row({}), row({ strategyId: 'contiguous_60', ...differences })]
  expect(recommend(summarize(rows, 'local')).defaultStrategyId).toBe(best)
})

// 0.346 is rounded to 35%. The two hints appear although their strategies have no rows, hence
// their 0%.
test('a recommendation is told in full sentences, also after a run without samples', () => {
  expect(recommend(summarize([row({ similarity: 0.346 })], 'local'))).toEqual({
    defaultStrategyId: 'contiguous_15',
    rationale:
      '15s from 15% led with 35% mean token Jaccard vs hidden titles and 100% token-hit rate across 1 successful runs.',
    spokenHint: 'Spoken notes: 30s from 15% is a good cost/latency default (0% similarity).',
    sungHint: 'Sung/mixed: 3×15s @ 15/50/85% spreads coverage when lyrics appear mid-take (0% similarity).',
  })
  // No strategy succeeded, so the first in the list is named.
  expect(recommend(summarize([], 'local')).defaultStrategyId).toBe('contiguous_15')
})

// At equal similarity the order of the providers decides who leads. At 0.75 against 0.5 the gap is
// 25 points, well above the noise.
test.each([
  [
    0.5,
    'local-refrain led at 50% mean similarity, within noise of local (0.0pp) — pick on cost and privacy, not quality.',
  ],
  [0.75, 'local led at 75% mean similarity, ahead of local-refrain by 25.0pp.'],
])('two titlers are compared when the model reaches %s', (similarity, verdict) => {
  const rows = [row({ similarity }), row({ llmProvider: 'local-refrain' })]
  const providers = summarizeByProvider(rows, ['local-refrain', 'local'], new HeardKinds())
  expect(recommendProvider(providers)).toBe(verdict)
  // One titler alone has nobody to be compared with.
  expect(recommendProvider(providers.slice(1))).toBeNull()
})
