/** What the separator is given at a time: its memory grows with the length of the sound. */
export const SEPARATION_CHUNK_SECONDS = 30
/** At the ends of a chunk the separator hears only one side. So chunks overlap, and each gives way in the middle. */
export const SEPARATION_OVERLAP_SECONDS = 0.75

/** Less than this is too little to tell voices apart by, so the chunk before takes it. */
const SHORTEST_CHUNK_SECONDS = SEPARATION_OVERLAP_SECONDS + 1

export interface SeparationChunkPlan {
  index: number
  /** In the window that is separated. */
  startSeconds: number
  durationSeconds: number
  /** In the chunk. What is kept of all chunks makes up the window, without a gap or an overlap. */
  keepStartSeconds: number
  keepDurationSeconds: number
}

export function planSeparationChunks(totalSeconds: number) {
  const stride = SEPARATION_CHUNK_SECONDS - SEPARATION_OVERLAP_SECONDS
  const half = SEPARATION_OVERLAP_SECONDS / 2
  const plan: SeparationChunkPlan[] = []
  for (let start = 0, isLast = totalSeconds <= 0; !isLast; start += stride) {
    const rest = totalSeconds - start
    isLast = rest <= SEPARATION_CHUNK_SECONDS || rest - stride < SHORTEST_CHUNK_SECONDS
    const durationSeconds = isLast ? rest : SEPARATION_CHUNK_SECONDS
    const keepStartSeconds = start === 0 ? 0 : half
    plan.push({
      index: plan.length,
      startSeconds: start,
      durationSeconds,
      keepStartSeconds,
      keepDurationSeconds: durationSeconds - keepStartSeconds - (isLast ? 0 : half),
    })
  }
  return plan
}

export const keptDurationSeconds = (plan: readonly SeparationChunkPlan[]) =>
  plan.reduce((sum, { keepDurationSeconds }) => sum + keepDurationSeconds, 0)
