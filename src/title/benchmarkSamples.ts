import { isGenericTitle, isSemanticTitle } from '../voice-memos/memoNames.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'

export interface BenchmarkSample {
  sourceId: string
  /** What its owner called it, which no titler sees. A `generic` sample has only a placeholder. */
  groundTruthTitle: string
  durationSeconds: number
  audioPath: string
  cohort: 'semantic' | 'generic'
}

/** From here to the next. Shorter recordings say too little. */
const BUCKET_STARTS_SECONDS = [10, 60, 180]
const GENERIC_SECONDS = { shortest: 15, longest: 240 }

function samplesOf(recordings: readonly VoiceMemoRecord[], cohort: BenchmarkSample['cohort']) {
  const belongs = cohort === 'semantic' ? isSemanticTitle : isGenericTitle
  return recordings.flatMap(({ sourceId, title, durationSeconds, resolvedBackupPath }): BenchmarkSample[] =>
    resolvedBackupPath && belongs(title)
      ? [
          {
            sourceId,
            groundTruthTitle: title ?? '(generic)',
            durationSeconds: durationSeconds ?? 0,
            audioPath: resolvedBackupPath,
            cohort,
          },
        ]
      : [],
  )
}

/** Recordings that their owner named: long, middling and short ones, of each kind the longest. */
export function pickStratifiedSemantic(recordings: readonly VoiceMemoRecord[], limit: number) {
  const samples = samplesOf(recordings, 'semantic').filter(
    ({ durationSeconds }) => durationSeconds >= (BUCKET_STARTS_SECONDS[0] ?? 0),
  )
  const picked = BUCKET_STARTS_SECONDS.flatMap((start, at) => {
    const end = BUCKET_STARTS_SECONDS[at + 1] ?? Number.POSITIVE_INFINITY
    return samples
      .filter(({ durationSeconds }) => durationSeconds >= start && durationSeconds < end)
      .sort((one, other) => other.durationSeconds - one.durationSeconds)
      .slice(0, Math.max(2, Math.ceil(limit / 3)))
  })
  const others = samples.filter((sample) => !picked.includes(sample))
  return [...picked, ...others].slice(0, Math.max(0, limit))
}

/** Recordings that nobody named. They show what a titler does, not how well. */
export const pickGenericSamples = (recordings: readonly VoiceMemoRecord[], limit: number) =>
  samplesOf(recordings, 'generic')
    .filter(
      ({ durationSeconds }) =>
        durationSeconds >= GENERIC_SECONDS.shortest && durationSeconds <= GENERIC_SECONDS.longest,
    )
    .slice(0, Math.max(0, limit))
