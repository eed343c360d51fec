import { isWordsOnlyId } from '#shared/sourceIds.ts'
import { saveTranscript } from '../../../data/api/edits.ts'
import { RefusedError } from '../../../data/api/requests.ts'
import { createWordsOnlyTrack } from '../../../data/api/takes.ts'

/**
 * Saves words that were typed on a track. One that never had a sound may be gone, as when another window takes the import
 * back that brought it: then the words make it anew.
 */
export async function storeWords(...words: Parameters<typeof saveTranscript>) {
  try {
    return await saveTranscript(...words)
  } catch (error) {
    const [id, segments] = words
    const isGone = error instanceof RefusedError && error.status === 404
    if (!isGone || !isWordsOnlyId(id)) throw error
    if (!segments.length) return null
    await createWordsOnlyTrack(id, segments)
    return saveTranscript(id, segments, segments)
  }
}
