import { isDeepStrictEqual } from 'node:util'
import type { TranscriptRow, TranscriptSegment } from '../shared/transcript.ts'
import type { ReadableIndex, WritableIndex } from './access.ts'
import { jsonList } from './json.ts'
import { withTransaction } from './transaction.ts'

/** A copy of words the user wrote, kept before something replaced them. The window calls it "Original text <n>". */
export interface SavedText {
  n: number
  text: string
  segments: TranscriptSegment[]
  savedAt: string
}

/** Answers the copy's number within its track. */
export const saveText = (
  index: WritableIndex,
  sourceId: string,
  text: string,
  segments: readonly TranscriptSegment[],
  savedAt = new Date().toISOString(),
) =>
  withTransaction(index, () => {
    const highest = index
      .prepare<[string], number | null>('SELECT max(n) FROM saved_texts WHERE source_id = ?')
      .pluck()
      .get(sourceId)
    const n = (highest ?? 0) + 1
    index
      .prepare('INSERT INTO saved_texts (source_id, n, text, segments_json, saved_at) VALUES (?, ?, ?, ?, ?)')
      .run(sourceId, n, text, JSON.stringify(segments), savedAt)
    return n
  })

/** A track's copies, oldest first. */
export const listSavedTexts = (index: ReadableIndex, sourceId: string): SavedText[] =>
  index
    .prepare<[string], Omit<SavedText, 'segments'> & { segmentsJson: string }>(
      `SELECT n, text, segments_json AS segmentsJson, saved_at AS savedAt
         FROM saved_texts WHERE source_id = ? ORDER BY n`,
    )
    .all(sourceId)
    .map(({ segmentsJson, ...copy }) => ({
      ...copy,
      segments: jsonList(segmentsJson) as TranscriptSegment[],
    }))

export const getSavedText = (index: ReadableIndex, sourceId: string, n: number) =>
  listSavedTexts(index, sourceId).find((copy) => copy.n === n) ?? null

/** Keeps the words as they are now, unless the latest copy already holds them. Answers that copy's number. */
export function keepText(
  index: WritableIndex,
  { sourceId, text, segments }: Pick<TranscriptRow, 'sourceId' | 'text' | 'segments'>,
) {
  const latest = listSavedTexts(index, sourceId).at(-1)
  // Chords and styles are no part of the text.
  return latest && isDeepStrictEqual(latest.segments, segments)
    ? latest.n
    : saveText(index, sourceId, text, segments)
}
