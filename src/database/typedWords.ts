import { splitLyricLines } from '../shared/lyricLines.ts'
import type { TranscriptRow, TranscriptSegment } from '../shared/transcript.ts'
import type { ReadableIndex, WritableIndex } from './access.ts'
import { columnsOf } from './columns.ts'
import { jsonList } from './json.ts'

/** Words typed on a track before it was recorded. What is heard goes below them. */
export interface TypedWords {
  segments: TranscriptSegment[]
  /** The typed words and what was heard, as last written together; null until something was heard. */
  combinedText: string | null
}

/** An index that was never upgraded has no such table; its recordings have no typed words. */
export function getTypedWords(index: ReadableIndex, sourceId: string): TypedWords | null {
  if (!columnsOf(index, 'typed_words').length) return null
  const row = index
    .prepare<[string], { segmentsJson: string; combinedText: string | null }>(
      'SELECT segments_json AS segmentsJson, combined_text AS combinedText FROM typed_words WHERE source_id = ?',
    )
    .get(sourceId)
  if (!row) return null
  return { segments: jsonList(row.segmentsJson) as TranscriptSegment[], combinedText: row.combinedText }
}

export function setTypedWords(
  index: WritableIndex,
  sourceId: string,
  segments: readonly TranscriptSegment[],
) {
  index
    .prepare(
      `INSERT INTO typed_words (source_id, segments_json) VALUES (?, ?)
       ON CONFLICT (source_id) DO UPDATE SET segments_json = excluded.segments_json`,
    )
    .run(sourceId, JSON.stringify(segments))
}

export function setTypedCombinedText(index: WritableIndex, sourceId: string, text: string) {
  index.prepare('UPDATE typed_words SET combined_text = ? WHERE source_id = ?').run(text, sourceId)
}

/** The user has worked on the whole since it was put together. Chords and styles of the typed lines stay in any case. */
export const isWorkedOn = (typed: TypedWords, { text, segments }: Pick<TranscriptRow, 'text' | 'segments'>) =>
  text !== typed.combinedText ||
  segments.slice(typed.segments.length).some((line) => line.chords || line.marks)

/**
 * The typed lines, an empty one, and what was heard, which is cut into lines here: among the user's words nobody does that
 * later. It stands alone once the user has cleared the typed ones.
 */
export function appendedSegments(
  typed: readonly TranscriptSegment[],
  heard: readonly TranscriptSegment[],
): TranscriptSegment[] {
  const lines = heard.flatMap(({ t, text }) => splitLyricLines(text).map((line) => ({ t, text: line })))
  return typed.length ? [...typed, { t: heard[0]?.t ?? 0, text: '' }, ...lines] : lines
}
