import type { ReadableIndex } from '../database/access.ts'
import { listHeardKinds } from '../database/heardKinds.ts'
import { processingCompleted } from '../database/progress.ts'
import type { TakeOutcome } from '../shared/analyzeRun.ts'
import { bucketForTags } from './firstUseCounts.ts'

const KINDS = { songs: 'Sung', spokenIdeas: 'Spoken', instrumentals: 'Instrumental' }

/** A word for what a take is, or null when its tags don't tell. */
export function kindForTags(tags: readonly string[]) {
  const bucket = bucketForTags(tags)
  return bucket && KINDS[bucket]
}

/** How the work on each take ended. One that may still get its title counts as failed until it does. */
export function takeOutcomes(index: ReadableIndex, sourceIds: readonly string[]) {
  const completed = processingCompleted(index, sourceIds)
  const tags = new Map(listHeardKinds(index, completed).map((take) => [take.sourceId, take.tags]))
  return new Map(
    sourceIds.map((id): [string, TakeOutcome] => [
      id,
      completed.has(id)
        ? { outcome: 'processed', kind: kindForTags(tags.get(id) ?? []) }
        : { outcome: 'failed', kind: null },
    ]),
  )
}
