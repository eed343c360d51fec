import type { WritableIndex } from './access.ts'

/**
 * The batches of notes imported as words-only tracks, and per note the track it became and how that looked then:
 * what "Undo import" goes by, and how a note is kept from being imported twice.
 */
export function migrateNoteImports(index: WritableIndex) {
  index.exec(`
    CREATE TABLE IF NOT EXISTS note_import_batches (
      batch_id TEXT PRIMARY KEY,
      created_at TEXT NOT NULL,
      count INTEGER NOT NULL DEFAULT 0,
      undone_at TEXT
    );
    CREATE TABLE IF NOT EXISTS note_imports (
      note_id TEXT PRIMARY KEY,
      source_id TEXT NOT NULL,
      batch_id TEXT NOT NULL,
      imported_hash TEXT NOT NULL,
      imported_title TEXT NOT NULL,
      imported_at TEXT NOT NULL,
      state TEXT NOT NULL CHECK (state IN ('live', 'removed', 'kept'))
    );
    CREATE INDEX IF NOT EXISTS idx_note_imports_batch ON note_imports (batch_id);
  `)
}
