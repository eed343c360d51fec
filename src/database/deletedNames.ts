/*
 * Keeps the names of deleted recordings in `deleted_names`, one row for each source id. Entries
 * are written or replaced in one transaction, read back by source id without the id in the value,
 * and removed by the same ids. No names are compared here; callers get both keys and do that
 * themselves.
 */
import type { ReadableIndex, WritableIndex } from './access.ts'
import { changeByIds, recordsByIds } from './byIds.ts'
import { withTransaction } from './transaction.ts'

/** The names a recording had when it was deleted for good. While they are unchanged, it stays hidden. */
export interface NameTombstone {
  sourceId: string
  nameKey: string
  /** Null on rows from before this was kept; any source title matches then. */
  rawNameKey: string | null
}

export function upsertDeletedNames(
  index: WritableIndex,
  entries: readonly (Omit<NameTombstone, 'rawNameKey'> & { rawNameKey?: string | null | undefined })[],
) {
  if (!entries.length) return
  withTransaction(index, () => {
    // Taken once, so entries written together share one `deleted_at`.
    const now = new Date().toISOString()
    const write = index.prepare(
      `INSERT INTO deleted_names (source_id, name_key, raw_name_key, deleted_at) VALUES (?, ?, ?, ?)
       ON CONFLICT (source_id) DO UPDATE SET
         name_key = excluded.name_key, raw_name_key = excluded.raw_name_key, deleted_at = excluded.deleted_at`,
    )
    for (const { sourceId, nameKey, rawNameKey } of entries) {
      // A missing raw name is stored as null, and over an existing row that null replaces the raw
      // name kept before.
      write.run(sourceId, nameKey, rawNameKey ?? null, now)
    }
  })
}

export const getDeletedNamesBySourceIds = (index: ReadableIndex, sourceIds: readonly string[]) =>
  recordsByIds(
    index,
    `SELECT source_id AS sourceId, name_key AS nameKey, raw_name_key AS rawNameKey
       FROM deleted_names WHERE source_id IN ($ids)`,
    sourceIds,
    ({ nameKey, rawNameKey }: NameTombstone) => ({ nameKey, rawNameKey }),
  )

export function clearDeletedNamesBySourceIds(index: WritableIndex, sourceIds: readonly string[]) {
  if (!sourceIds.length) return
  withTransaction(index, () => {
    changeByIds(index, 'DELETE FROM deleted_names WHERE source_id IN ($ids)', sourceIds)
  })
}
