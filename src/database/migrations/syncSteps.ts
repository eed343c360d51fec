import type { WritableIndex } from '../access.ts'
import { addMissingColumns } from '../columns.ts'

export function migrateSyncOutbox(index: WritableIndex) {
  index.exec(`
    CREATE TABLE IF NOT EXISTS sync_outbox (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      source_id TEXT NOT NULL,
      type TEXT NOT NULL,
      payload_json TEXT NOT NULL,
      created_at TEXT NOT NULL,
      published_seq INTEGER,
      published_at TEXT
    );
    CREATE INDEX IF NOT EXISTS idx_sync_outbox_published ON sync_outbox (published_seq);
    CREATE TABLE IF NOT EXISTS sync_publish_state (
      id INTEGER PRIMARY KEY CHECK (id = 1),
      backfilled_at TEXT,
      backfilled_ops INTEGER NOT NULL DEFAULT 0
    );
  `)
}

export function migrateSuppliedAudio(index: WritableIndex) {
  index.exec(`
    CREATE TABLE IF NOT EXISTS sync_supplied_audio (
      source_id TEXT PRIMARY KEY,
      size_bytes INTEGER NOT NULL,
      supplied_at TEXT NOT NULL
    )
  `)
}

/** Which recordings the phone has been told of, so that each is announced once. */
export function migrateSyncAnnounced(index: WritableIndex) {
  index.exec(`
    CREATE TABLE IF NOT EXISTS sync_announced (
      source_id TEXT PRIMARY KEY,
      announced_at TEXT NOT NULL
    )
  `)
}

/**
 * What other devices asked this Mac to process next. Their request files can't be deleted from here, so a settled row
 * is what keeps a request from being honoured twice.
 */
export function migrateProcessingRequests(index: WritableIndex) {
  index.exec(`
    CREATE TABLE IF NOT EXISTS processing_requests (
      source_id TEXT PRIMARY KEY,
      requested_at TEXT NOT NULL,
      requested_by TEXT NOT NULL,
      honoured_at TEXT,
      ignored_reason TEXT
    );
    CREATE INDEX IF NOT EXISTS processing_requests_open ON processing_requests (requested_at)
      WHERE honoured_at IS NULL AND ignored_reason IS NULL;
  `)
}

export function migrateTranscriptsBackfilled(index: WritableIndex) {
  addMissingColumns(index, 'sync_publish_state', { transcripts_backfilled_at: 'TEXT' })
}

/** Which phone recordings were transcribed here, so that each is worked once, whatever restarts come between. */
export function migratePhoneTranscriptions(index: WritableIndex) {
  index.exec(`
    CREATE TABLE IF NOT EXISTS phone_transcriptions (
      source_id TEXT PRIMARY KEY,
      outcome TEXT NOT NULL,
      attempted_at TEXT NOT NULL
    )
  `)
  addMissingColumns(index, 'sync_publish_state', { phone_transcripts_caught_up_at: 'TEXT' })
}
