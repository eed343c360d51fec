import type { ReadableIndex } from './access.ts'
import { selectByIds } from './byIds.ts'
import { jsonStrings } from './json.ts'

/** What a recording's labels and words say of its kind. */
export interface HeardKind {
  sourceId: string
  tags: readonly string[]
  /** Null for a recording without words. */
  speechKind: string | null
}

/** Of the recordings that have labels; the others were never listened to. */
export const listHeardKinds = (index: ReadableIndex, sourceIds: Iterable<string>): HeardKind[] =>
  selectByIds<{ sourceId: string; tagsJson: string | null; speechKind: string | null }>(
    index,
    `SELECT source_id AS sourceId, tags_json AS tagsJson, speech_kind AS speechKind
       FROM recording_labels LEFT JOIN transcripts USING (source_id) WHERE source_id IN ($ids)`,
    sourceIds,
  ).map(({ tagsJson, ...row }) => ({ ...row, tags: jsonStrings(tagsJson) }))
