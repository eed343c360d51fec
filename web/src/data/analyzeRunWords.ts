/*
 * Puts the state, progress and result of an analysis run into short lines of text, and its
 * progress into a fraction for a bar. Nothing is kept between calls: each answer follows from the
 * arguments alone. The longer lines are gathered from parts, and a helper with nothing to say
 * answers null or false so that its part drops out.
 */
import type {
  AnalyzeRunProgress,
  AnalyzeRunSnapshot,
  AnalyzeRunSummary,
  NextTier,
} from '#shared/analyzeRun.ts'
import { cutWithEllipsis } from '#shared/cutText.ts'
import { takeDisplayName } from './takeDisplayName.ts'

export type AnalyzeRunState = AnalyzeRunSnapshot['state']

/**
 * Two limits, so that a title barely too long loses more than the ellipsis adds: 40 characters
 * stay, 41 become 37 and the ellipsis.
 */
const LONGEST_TITLE = 40
const CUT_TITLE = 37

/**
 * Drops empty strings too, so no separator is left without a part beside it.
 */
const join = (parts: readonly (string | null | false)[]) => parts.filter(Boolean).join(' · ')

/** An estimate, as exact as it deserves; null where there is none. */
export function etaLabel(seconds: number | null) {
  // The first check also catches 0 and NaN: no time left is shown as no estimate, not as ~0s.
  if (!seconds || !Number.isFinite(seconds) || seconds < 0) return null
  if (seconds < 60) return `~${Math.round(seconds)}s`
  const minutes = seconds / 60
  return `~${minutes < 10 ? minutes.toFixed(1) : Math.round(minutes)} min`
}

const shortTitle = (title: string) =>
  title.length > LONGEST_TITLE ? cutWithEllipsis(title, CUT_TITLE) : title

const STEP_LABELS = { preparing: 'Preparing audio', transcribing: 'Transcribing', titling: 'Titling' }

/**
 * Stages count from 1. False when the run has none or is in none yet, which join leaves out.
 */
const stageLabel = ({ tierIndex, tierCount, tierLabel }: AnalyzeRunProgress) =>
  tierCount > 0 && tierIndex > 0 && `Stage ${tierIndex} of ${tierCount}${tierLabel ? ` (${tierLabel})` : ''}`

function workLabel({ phase, index, total }: AnalyzeRunProgress) {
  // False without a total, so that "0 of 0" never shows; each phase has its own words for that.
  const count = total > 0 && ` ${index} of ${total}`
  if (phase === 'analyzing') return `Categorizing${count || ''}`
  if (phase === 'titling') return `Transcribing${count || ' & titling'}`
  return phase === 'grouping' ? 'Grouping takes…' : 'Finishing…'
}

function nextTierLabel({ fileCount, label, totalDurationSeconds, etaSeconds }: NextTier) {
  // Less than half a minute of audio rounds to 0 and isn't mentioned: 20 seconds give just "1 file
  // (Under 1 min)".
  const minutes = Math.round(totalDurationSeconds / 60)
  const audio = minutes > 0 ? `, ~${minutes} min audio` : ''
  const files = fileCount === 1 ? '1 file' : `${fileCount} files`
  return join([`Continue: ${files} (${label}${audio})`, etaLabel(etaSeconds)])
}

/** How far a run is, in one line. */
export function runProgressLabel(state: AnalyzeRunState | null, progress: AnalyzeRunProgress | null) {
  // A run that waits for its next stage is paused as well, but must get past this line to offer
  // that stage below. Without any progress it is simply paused.
  if (state === 'paused' && progress?.phase !== 'awaiting') return 'Paused'
  if (state === 'cancelled') return 'Cancelling…'
  if (!progress || progress.phase === 'starting') return 'Starting…'
  if (progress.phase === 'awaiting' && progress.nextTier) return nextTierLabel(progress.nextTier)
  const { currentStep, currentTitle, etaSeconds } = progress
  return join([
    stageLabel(progress),
    workLabel(progress),
    currentStep && STEP_LABELS[currentStep],
    currentTitle && `“${shortTitle(takeDisplayName(currentTitle))}”`,
    etaLabel(etaSeconds),
  ])
}

/** From 0 to 1; null as long as nobody can say. Each stage counts as much as the others. */
export function runProgressFraction(progress: AnalyzeRunProgress | null) {
  if (!progress || progress.total <= 0) return null
  const { index, total, tierIndex, tierCount } = progress
  // The index may exceed the total; capped, it can't spill into the next stage's share.
  const ofStage = Math.min(1, index / total)
  // Finished stages count whole: at 5 of 10 in stage 2 of 3 it's (1 + 0.5) / 3, so 0.5.
  return tierCount > 0 && tierIndex > 0 ? Math.min(1, (tierIndex - 1 + ofStage) / tierCount) : ofStage
}

/** How far a run over the library is, in the few words that the top bar has room for. */
export function runChipLabel(state: AnalyzeRunState | null, progress: AnalyzeRunProgress | null) {
  if (state === 'cancelled') return 'Stopping…'
  // Waiting for the next stage reads as paused here too.
  if (state === 'paused') return 'Transcribe paused'
  return progress && progress.total > 0
    ? `Transcribing ${progress.index} of ${progress.total}`
    : 'Transcribing…'
}

/** What a run did, once it's over. */
export function runResultSummary(summary: AnalyzeRunSummary) {
  const { okCount, titleOkCount, skippedCount, cancelled, selectedBytesLabel, totalBytesLabel } = summary
  const failed = summary.failedCount + summary.titleFailedCount
  const size = `${selectedBytesLabel} of ${totalBytesLabel}`
  // Skipped or failed files are a result as well, so only a run with none of the four gets these
  // words.
  if (!okCount && !titleOkCount && !skippedCount && !failed) {
    return cancelled
      ? 'Cancelled before anything finished'
      : join(['Nothing left to process in this budget', size])
  }
  // The first two counts show even at 0, the skipped and failed ones only above it.
  return join([
    `${cancelled ? 'Cancelled' : 'Done'}: ${okCount} categorized, ${titleOkCount} titled & transcribed`,
    skippedCount > 0 && `${skippedCount} skipped`,
    failed > 0 && `${failed} failed`,
    size,
  ])
}
