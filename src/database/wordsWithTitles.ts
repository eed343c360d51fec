/*
 * Lists the finished transcripts with their parsed segments, joined with the suggested title where
 * one is stored.
 */
import type { SpeechKind, TranscriptSegment } from '../shared/transcript.ts'
import type { ReadableIndex } from './access.ts'
import { jsonList } from './json.ts'

/** What is sung or said in a recording, and what it's called. */
export interface TitledWords {
  sourceId: string
  text: string
  /**
   * Parsed from the `segments_json` text, which the query returns as `segmentsJson` and the
   * mapping then takes out of the row.
   */
  segments: TranscriptSegment[]
  /**
   * Rows with null here appear just when no kind is asked for, since in SQL a comparison with null
   * is never true.
   */
  speechKind: SpeechKind | null
  /**
   * Null when the left join finds no suggestion; the recording is listed all the same.
   */
  savedTitle: string | null
  savedProvider: string | null
}

/** The longest first; all of them when no kind is given. */
export const listTitledWords = (index: ReadableIndex, speechKind: string | null): TitledWords[] =>
  index
    .prepare<{ speechKind: string | null }, Omit<TitledWords, 'segments'> & { segmentsJson: string }>(
      `SELECT words.source_id AS sourceId, words.text, words.segments_json AS segmentsJson,
              words.speech_kind AS speechKind, title.suggested_title AS savedTitle,
              title.llm_provider AS savedProvider
         FROM transcripts AS words
         LEFT JOIN title_suggestions AS title ON title.source_id = words.source_id
        WHERE words.status = 'ready' AND (@speechKind IS NULL OR words.speech_kind = @speechKind)
        ORDER BY length(words.text) DESC`,
    )
    .all({ speechKind })
    .map(({ segmentsJson, ...row }) => ({ ...row, segments: jsonList(segmentsJson) as TranscriptSegment[] }))
