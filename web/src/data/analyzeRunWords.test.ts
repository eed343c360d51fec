/*
 * Pins down the exact words for a run that goes on or has ended, and the fraction that fills its
 * bar. Each case names only the fields it is about, and small defaults supply the others. The
 * casts let a case leave fields out altogether, which the code then sees as undefined.
 */
import { expect, test } from 'vitest'
import type { AnalyzeRunProgress, AnalyzeRunSummary } from '#shared/analyzeRun.ts'
import { etaLabel, runProgressFraction, runProgressLabel, runResultSummary } from './analyzeRunWords.ts'

// Zero and infinity count as no estimate. Minutes have a decimal below ten and none from there on.
test.each([
  [null, null],
  [0, null],
  [Number.POSITIVE_INFINITY, null],
  [45, '~45s'],
  [150, '~2.5 min'],
  [900, '~15 min'],
])('%o seconds left read %o', (seconds, label) => {
  expect(etaLabel(seconds)).toBe(label)
})

/**
 * A tierCount of 0 stands for a run without stages, so neither the label nor the fraction mentions
 * one.
 */
const progress = (known: Partial<AnalyzeRunProgress>) =>
  ({ phase: 'titling', index: 5, total: 10, tierIndex: 0, tierCount: 0, ...known }) as AnalyzeRunProgress

const SECOND_OF_THREE = { tierIndex: 2, tierCount: 3, tierLabel: '1–3 min' }
/**
 * 600 seconds of audio read as ~10 min, and the estimate of 90 seconds as ~1.5 min.
 */
const NEXT = { label: '3–10 min', fileCount: 2, totalDurationSeconds: 600, etaSeconds: 90 }

// The expected line comes first because it names the test. The two long titles sit on either side
// of the limit: 40 letters stay whole, 41 are cut to 37 and an ellipsis.
test.each<[string, Parameters<typeof runProgressLabel>[0], Partial<AnalyzeRunProgress>]>([
  ['Paused', 'paused', {}],
  ['Cancelling…', 'cancelled', {}],
  ['Starting…', 'running', { phase: 'starting' }],
  ['Continue: 2 files (3–10 min, ~10 min audio) · ~1.5 min', 'paused', { phase: 'awaiting', nextTier: NEXT }],
  [
    'Continue: 1 file (Under 1 min)',
    'paused',
    {
      phase: 'awaiting',
      nextTier: { label: 'Under 1 min', fileCount: 1, totalDurationSeconds: 20, etaSeconds: null },
    },
  ],
  ['Stage 2 of 3 (1–3 min) · Categorizing 5 of 10', 'running', { phase: 'analyzing', ...SECOND_OF_THREE }],
  [
    'Transcribing 5 of 10 · Titling · “River” · ~45s',
    'running',
    { currentStep: 'titling', currentTitle: 'River', etaSeconds: 45 },
  ],
  [`Transcribing 5 of 10 · “${'a'.repeat(40)}”`, 'running', { currentTitle: 'a'.repeat(40) }],
  [`Transcribing 5 of 10 · “${'a'.repeat(37)}…”`, 'running', { currentTitle: 'a'.repeat(41) }],
  ['Transcribing & titling', 'running', { total: 0 }],
  ['Grouping takes…', 'running', { phase: 'grouping' }],
])('a run reads “%s”', (label, state, known) => {
  expect(runProgressLabel(state, progress(known))).toBe(label)
})

test('the bar is filled stage by stage', () => {
  expect(runProgressFraction(null)).toBeNull()
  expect(runProgressFraction(progress({ total: 0 }))).toBeNull()
  expect(runProgressFraction(progress({}))).toBe(0.5)
  // One stage is done and half of the second: (1 + 0.5) / 3.
  expect(runProgressFraction(progress({ ...SECOND_OF_THREE }))).toBe(0.5)
  // 12 of 10 counts as a full stage, not more, so the bar stops at two thirds.
  expect(runProgressFraction(progress({ index: 12, ...SECOND_OF_THREE }))).toBeCloseTo(2 / 3)
})

test.each<[string, Partial<AnalyzeRunSummary>]>([
  ['Nothing left to process in this budget · 0 B of 1 GB', { selectedBytesLabel: '0 B' }],
  ['Cancelled before anything finished', { cancelled: true }],
  [
    'Cancelled: 3 categorized, 2 titled & transcribed · 250 MB of 1 GB',
    { cancelled: true, okCount: 3, titleOkCount: 2 },
  ],
  [
    'Done: 0 categorized, 2 titled & transcribed · 4 skipped · 3 failed · 250 MB of 1 GB',
    { titleOkCount: 2, skippedCount: 4, failedCount: 1, titleFailedCount: 2 },
  ],
])('its end reads “%s”', (summary, known) => {
  const nothing = { okCount: 0, titleOkCount: 0, skippedCount: 0, failedCount: 0, titleFailedCount: 0 }
  const labels = { selectedBytesLabel: '250 MB', totalBytesLabel: '1 GB' }
  // The case's own fields are spread last, so that they win over the defaults, as '0 B' does over
  // '250 MB'.
  expect(runResultSummary({ ...nothing, cancelled: false, ...labels, ...known } as AnalyzeRunSummary)).toBe(
    summary,
  )
})
