import { isCategoryTag } from '../shared/tags.ts'
import type { ReadableIndex } from './access.ts'
import { jsonStrings } from './json.ts'
import { listConfirmedGroupMemberIds } from './songGroups.ts'

/**
 * The recordings that the user did something with: kept, held or tagged them, wrote a note, trimmed them, typed their title
 * or words, also such as were replaced since, set their effects, recorded a take or made a clip of them, or said which note
 * or song they belong to. What the machine found out counts for nothing.
 */
export function listTouchedSourceIds(index: ReadableIndex) {
  const touched = index
    .prepare<[], string>(
      `SELECT source_id FROM recording_labels
        WHERE trim(note) <> '' OR trim_start_seconds IS NOT NULL OR trim_end_seconds IS NOT NULL
       UNION ALL SELECT source_id FROM title_suggestions WHERE user_edited = 1 AND status = 'ready'
       UNION ALL SELECT source_id FROM transcripts WHERE user_edited = 1 AND status = 'ready'
       UNION ALL SELECT source_id FROM saved_texts
       UNION ALL SELECT source_id FROM recording_effects
       UNION ALL SELECT parent_source_id FROM snippets
       UNION ALL SELECT target_id FROM apple_note_links WHERE origin = 'user' AND target_kind = 'recording'
       UNION ALL SELECT source_id FROM takes
       UNION ALL SELECT family_source_id FROM takes`,
    )
    .pluck()
    .all()
  const tagged = index
    .prepare<[], [string, string]>(
      "SELECT source_id, tags_json FROM recording_labels WHERE tags_json <> '[]'",
    )
    .raw()
    .all()
    .filter(([, tagsJson]) => !jsonStrings(tagsJson).every(isCategoryTag))
  return new Set([...touched, ...listConfirmedGroupMemberIds(index), ...tagged.map(([sourceId]) => sourceId)])
}
