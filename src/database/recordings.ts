import type { ReadableIndex, WritableIndex } from './access.ts'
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

/** What is kept of a recording for when its source has lost it. All but the id is null as long as that is nothing. */
export type KeptRecording = Pick<ListedRecording, 'sourceId' | 'title' | 'recordedAt' | 'durationSeconds'> & {
  deviceId: string | null
}

/** All with words by the user, be it only in a copy of what was replaced. None that was deleted. */
export const listWrittenRecordings = (index: ReadableIndex) =>
  index
    .prepare<[], KeptRecording>(
      `SELECT source_id AS sourceId, device_udid AS deviceId, title, recorded_at AS recordedAt,
              duration_seconds AS durationSeconds
         FROM (SELECT source_id FROM transcripts WHERE user_edited = 1 AND status = 'ready' AND text <> ''
               UNION SELECT source_id FROM saved_texts)
         LEFT JOIN recordings USING (source_id)
        WHERE source_id NOT IN (SELECT source_id FROM recording_state WHERE state = 'deleted')`,
    )
    .all()

export const countRecordings = (index: ReadableIndex) =>
  index.prepare<[], number>('SELECT COUNT(*) FROM recordings').pluck().get() ?? 0

export function recordImportError(index: WritableIndex, context: string, message: string) {
  index
    .prepare('INSERT INTO import_errors (occurred_at, context, message) VALUES (?, ?, ?)')
    .run(new Date().toISOString(), context, message)
}
