import type { ReadableIndex } from './access.ts'

const TITLE_CORRECTION_EXCERPT_CHARS = 120

/** A machine title that the user replaced: how this user likes titles to read. */
export interface TitleCorrection {
  sourceId: string
  machineTitle: string
  userTitle: string
  transcriptExcerpt: string | null
  category: string | null
}

/** The latest corrections first. The recording being titled is left out, or its old title would lead to its new one. */
export function listTitleCorrections(
  index: ReadableIndex,
  { limit, excludeSourceId = '' }: { limit: number; excludeSourceId?: string | undefined },
): TitleCorrection[] {
  const rows = index
    .prepare<[string, number], Omit<TitleCorrection, 'transcriptExcerpt'> & { transcript: string | null }>(
      `SELECT title.source_id AS sourceId, title.machine_title AS machineTitle, title.suggested_title AS userTitle,
              coalesce(words.text, title.transcript) AS transcript,
              coalesce(nullif(labels.category, 'Uncategorized'), analysis.suggested_category) AS category
         FROM title_suggestions AS title
         LEFT JOIN transcripts AS words ON words.source_id = title.source_id
         LEFT JOIN recording_labels AS labels ON labels.source_id = title.source_id
         LEFT JOIN analysis ON analysis.source_id = title.source_id
        WHERE title.user_edited = 1
          AND trim(title.machine_title) <> '' AND trim(title.suggested_title) <> ''
          AND trim(title.machine_title) <> trim(title.suggested_title)
          AND title.source_id <> ?
        ORDER BY title.suggested_at DESC, title.source_id
        LIMIT ?`,
    )
    .all(excludeSourceId, Math.max(0, Math.floor(limit)))
  return rows.map(({ transcript, ...row }) => {
    const words = (transcript ?? '').replace(/\s+/g, ' ').trim()
    return {
      ...row,
      machineTitle: row.machineTitle.trim(),
      userTitle: row.userTitle.trim(),
      transcriptExcerpt: words.slice(0, TITLE_CORRECTION_EXCERPT_CHARS) || null,
    }
  })
}
