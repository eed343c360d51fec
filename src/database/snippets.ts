import type { ReadableIndex, WritableIndex } from './access.ts'

/** Where a clip was cut from. Its audio is a copy, so the parent may change its title or go. */
export interface SnippetRow {
  sourceId: string
  parentSourceId: string
  /** The parent's title when the cut was made. */
  parentTitle: string | null
  /** Null on the oldest clips: their parent tells, while it's there. */
  parentRecordedAt: string | null
  startSeconds: number
  endSeconds: number
  createdAt: string
}

const SELECT_SNIPPETS = `
  SELECT source_id AS sourceId, parent_source_id AS parentSourceId, parent_title AS parentTitle,
    parent_recorded_at AS parentRecordedAt, start_seconds AS startSeconds, end_seconds AS endSeconds,
    created_at AS createdAt
  FROM snippets`

export function insertSnippet(
  index: WritableIndex,
  snippet: Omit<SnippetRow, 'createdAt'> & { createdAt?: string },
): SnippetRow {
  const row = { ...snippet, createdAt: snippet.createdAt ?? new Date().toISOString() }
  index
    .prepare(
      `INSERT INTO snippets
         (source_id, parent_source_id, parent_title, parent_recorded_at, start_seconds, end_seconds, created_at)
       VALUES
         (@sourceId, @parentSourceId, @parentTitle, @parentRecordedAt, @startSeconds, @endSeconds, @createdAt)
       ON CONFLICT (source_id) DO UPDATE SET
         parent_source_id = excluded.parent_source_id, parent_title = excluded.parent_title,
         parent_recorded_at = excluded.parent_recorded_at, start_seconds = excluded.start_seconds,
         end_seconds = excluded.end_seconds`,
    )
    .run(row)
  return row
}

export const getSnippet = (index: ReadableIndex, sourceId: string) =>
  index.prepare<[string], SnippetRow>(`${SELECT_SNIPPETS} WHERE source_id = ?`).get(sourceId) ?? null

export const listSnippets = (index: ReadableIndex) =>
  new Map(
    index
      .prepare<[], SnippetRow>(SELECT_SNIPPETS)
      .all()
      .map((row) => [row.sourceId, row]),
  )

/** The clips of one recording in the order they sound in it. */
export const listSnippetsForParent = (index: ReadableIndex, parentSourceId: string) =>
  index
    .prepare<[string], SnippetRow>(`${SELECT_SNIPPETS} WHERE parent_source_id = ? ORDER BY start_seconds`)
    .all(parentSourceId)
