import type { ReadableIndex, WritableIndex } from './access.ts'
import { selectByIds } from './byIds.ts'
import { withTransaction } from './transaction.ts'

/** What a source tells of a recording it lists. */
interface ListedRecording {
  sourceId: string
  deviceId: string
  title: string | null
  recordedAt: string | null
  durationSeconds: number | null
  originalRelativePath: string | null
  resolvedBackupPath: string | null
  fileSizeBytes: number | null
  deleted: boolean | null
  rawMetadata: Record<string, unknown>
}

/** Keeps what the source told of a recording, as of `now`; one that comes again updates its row. */
export function upsertRecording(
  index: WritableIndex,
  record: ListedRecording,
  now = new Date().toISOString(),
) {
  return withTransaction(index, () => {
    const { sourceId } = record
    const wasNew = !index.prepare('SELECT 1 FROM recordings WHERE source_id = ?').get(sourceId)
    index
      .prepare(
        `INSERT INTO recordings
           (source_id, device_udid, title, recorded_at, duration_seconds, original_relative_path,
            resolved_backup_path, file_size_bytes, deleted, raw_metadata_json, import_status,
            first_imported_at, updated_at)
         VALUES
           (@sourceId, @deviceId, @title, @recordedAt, @durationSeconds, @originalRelativePath,
            @resolvedBackupPath, @fileSizeBytes, @deleted, @rawMetadata, 'imported', @now, @now)
         ON CONFLICT (source_id) DO UPDATE SET
           title = excluded.title, recorded_at = excluded.recorded_at,
           duration_seconds = excluded.duration_seconds,
           original_relative_path = excluded.original_relative_path,
           resolved_backup_path = excluded.resolved_backup_path, file_size_bytes = excluded.file_size_bytes,
           deleted = excluded.deleted, raw_metadata_json = excluded.raw_metadata_json,
           updated_at = excluded.updated_at`,
      )
      .run({
        ...record,
        deleted: record.deleted === null ? null : Number(record.deleted),
        rawMetadata: JSON.stringify(record.rawMetadata),
        now,
      })
    return { sourceId, wasNew }
  })
}

/** What is kept of a recording for when its source has lost it. */
export type KeptRecording = Pick<ListedRecording, 'sourceId' | 'title' | 'recordedAt' | 'durationSeconds'>

const KEPT = `SELECT source_id AS sourceId, title, recorded_at AS recordedAt, duration_seconds AS durationSeconds
  FROM recordings`

export const listKeptRecordings = (index: ReadableIndex) =>
  new Map(
    index
      .prepare<[], KeptRecording>(KEPT)
      .all()
      .map((kept) => [kept.sourceId, kept]),
  )

/** Of whose words some are the user's, be it only in a copy of what was replaced. */
const WITH_USER_WORDS = `(
  SELECT source_id FROM transcripts WHERE user_edited = 1 AND status = 'ready' AND text <> ''
  UNION ALL SELECT source_id FROM saved_texts
)`

export const listSourceIdsWithUserWords = (index: ReadableIndex) =>
  new Set(index.prepare<[], string>(`SELECT source_id FROM ${WITH_USER_WORDS}`).pluck().all())

/** The recordings kept here that are not in `listed`, as long as they have words by the user. None that was deleted. */
export function listLostRecordings(index: ReadableIndex, listed: ReadonlySet<string>) {
  const ids = index.prepare<[], string>('SELECT source_id FROM recordings').pluck().all()
  return selectByIds<KeptRecording>(
    index,
    `${KEPT} WHERE source_id IN ($ids)
       AND EXISTS (SELECT 1 FROM ${WITH_USER_WORDS} AS written WHERE written.source_id = recordings.source_id)
       AND source_id NOT IN (SELECT source_id FROM recording_state WHERE state = 'deleted')`,
    ids.filter((id) => !listed.has(id)),
  )
}

export const countRecordings = (index: ReadableIndex) =>
  index.prepare<[], number>('SELECT COUNT(*) FROM recordings').pluck().get() ?? 0

export function recordImportError(index: WritableIndex, context: string, message: string) {
  index
    .prepare('INSERT INTO import_errors (occurred_at, context, message) VALUES (?, ?, ?)')
    .run(new Date().toISOString(), context, message)
}
