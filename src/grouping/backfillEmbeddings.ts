/*
 * Works through the recordings that still wait for an audio embedding, one at a time. The waiting
 * ones are picked once, from the index and the library; before each of them the control is asked,
 * so a pass can end early. `embedded`, `failed` and `left` always add up to the number that waited
 * at the start.
 */
import { listUnembedded } from '../database/audioEmbeddings.ts'
import { getRecordingStates } from '../database/recordingState.ts'
import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import type { PassControl } from '../runtime/passControl.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { isEmbeddingModelCached } from './embeddingModel.ts'
import { isEmbeddingSettled, MODEL_UNAVAILABLE, needsAudioEmbedding } from './embeddingRules.ts'
import { embedRecording, isAudible } from './embedRecording.ts'

export interface BackfillResult {
  embedded: number
  failed: number
  /** How many the pass didn't come to. */
  left: number
  seconds: number
}

/**
 * Recordings that have a state are left out before the index is asked, and those whose last
 * attempt is settled after it. The rest come back in the library's order, whatever order the index
 * answers in.
 */
function findWaiting(library: readonly VoiceMemoRecord[], withIndex: WithIndex) {
  const unembedded = withIndex((index) => {
    const ids = library.map(({ sourceId }) => sourceId)
    const states = getRecordingStates(index, ids)
    return listUnembedded(
      index,
      ids.filter((id) => !states.has(id)),
    )
  })
  const waiting = unembedded.filter(
    ({ attempt, ...inputs }) => !(attempt && isEmbeddingSettled(attempt)) && needsAudioEmbedding(inputs),
  )
  const ids = new Set(waiting.map(({ sourceId }) => sourceId))
  return library.filter((recording) => ids.has(recording.sourceId) && isAudible(recording))
}

/**
 * Listens to all recordings that wait for it, one after the other. Null where the model isn't: nobody has asked for that,
 * so it isn't fetched.
 */
export async function backfillAudioEmbeddings(
  library: readonly VoiceMemoRecord[],
  control?: PassControl,
  withIndex: WithIndex = libraryIndex,
): Promise<BackfillResult | null> {
  if (!isEmbeddingModelCached()) return null
  const waiting = findWaiting(library, withIndex)
  const result = { embedded: 0, failed: 0, left: waiting.length, seconds: 0 }
  if (waiting.length === 0) return result
  const startedAt = Date.now()
  for (const recording of waiting) {
    if (control?.shouldStop() || control?.isAwaited?.()) break
    // Asked again, since the recordings before this one took their time. One that is skipped here
    // still counts as `left`.
    if (!isAudible(recording)) continue
    const error = await embedRecording(recording, withIndex)
    result[error === null ? 'embedded' : 'failed']++
    result.left--
    // The model won't be there for the others either.
    if (error === MODEL_UNAVAILABLE) break
  }
  // To a tenth of a second: 12345 ms become 123 tenths, then 12.3.
  result.seconds = Math.round((Date.now() - startedAt) / 100) / 10
  logger.info('grouping.embed.backfill', result)
  return result
}
