import type { WritableIndex } from '../access.ts'
import { addMissingColumns } from '../columns.ts'

export function migrateAppleNotesTables(index: WritableIndex) {
  index.exec(`
    CREATE TABLE IF NOT EXISTS apple_notes (
      note_id TEXT PRIMARY KEY,
      title TEXT,
      body_text TEXT NOT NULL,
      folder TEXT NOT NULL,
      created_at TEXT,
      modified_at TEXT,
      synced_at TEXT NOT NULL
    );
    CREATE TABLE IF NOT EXISTS apple_note_links (
      note_id TEXT NOT NULL REFERENCES apple_notes (note_id) ON DELETE CASCADE,
      target_kind TEXT NOT NULL CHECK (target_kind IN ('recording', 'group')),
      target_id TEXT NOT NULL,
      PRIMARY KEY (note_id, target_kind, target_id)
    );
    CREATE INDEX IF NOT EXISTS idx_apple_notes_folder ON apple_notes (folder);
    CREATE INDEX IF NOT EXISTS idx_apple_notes_modified ON apple_notes (modified_at);
    CREATE INDEX IF NOT EXISTS idx_apple_note_links_target ON apple_note_links (target_kind, target_id);
  `)
}

export function migrateAppleNoteLyricColumns(index: WritableIndex) {
  addMissingColumns(index, 'apple_notes', {
    lyric_verdict: "TEXT CHECK (lyric_verdict IN ('lyrics', 'maybe', 'not'))",
    lyric_score: 'REAL',
    lyric_override: "TEXT CHECK (lyric_override IN ('lyrics', 'not'))",
  })
}

export function migrateAppleNoteTriage(index: WritableIndex) {
  addMissingColumns(index, 'apple_notes', { triage: "TEXT CHECK (triage IN ('keep', 'hold', 'trash'))" })
}

export function migrateAppleNoteCopies(index: WritableIndex) {
  addMissingColumns(index, 'apple_notes', {
    derived_from_note_id: 'TEXT',
    machine_title: 'TEXT',
    title_user_edited: 'INTEGER NOT NULL DEFAULT 0',
  })
  index.exec('CREATE INDEX IF NOT EXISTS idx_apple_notes_derived_from ON apple_notes (derived_from_note_id)')
}

/** Links from before the machine suggested any are the user's, by the column's default. */
export function migrateAppleNoteLinkOrigin(index: WritableIndex) {
  addMissingColumns(index, 'apple_note_links', {
    score: 'REAL',
    origin: "TEXT NOT NULL DEFAULT 'user' CHECK (origin IN ('user', 'auto', 'dismissed'))",
  })
}

export function migrateAppleNoteLyricModel(index: WritableIndex) {
  addMissingColumns(index, 'apple_notes', {
    lyric_model_verdict: "TEXT CHECK (lyric_model_verdict IN ('lyrics', 'poem', 'not'))",
    lyric_model_hash: 'TEXT',
  })
}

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
