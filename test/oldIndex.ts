/*
 * Builds an index file with the schema of an older version and can put rows in it and read them
 * back. createOldIndex lays down the first tables and runs the migration steps up to the version
 * asked for. Its open handle then serves fillEveryColumn and rowsOf, which ask the database itself
 * for its tables. A column that a migration adds is therefore filled and read without a list to
 * extend, as long as its constraints take the value chosen for it.
 */
import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import Database from 'better-sqlite3'
import { MIGRATIONS } from '../src/database/migrations.ts'
import { setUserVersion } from '../src/database/runMigrations.ts'
import { withTransaction } from '../src/database/transaction.ts'

/** The tables as they were before the first upgrade step. */
const FIRST_SCHEMA = `
  CREATE TABLE recordings (
    source_id TEXT PRIMARY KEY, device_udid TEXT NOT NULL, title TEXT, recorded_at TEXT, duration_seconds REAL,
    original_relative_path TEXT, resolved_backup_path TEXT, file_size_bytes INTEGER, deleted INTEGER,
    checksum_sha256 TEXT, raw_metadata_json TEXT NOT NULL,
    import_status TEXT NOT NULL DEFAULT 'pending' CHECK (import_status IN ('pending', 'imported', 'error')),
    first_imported_at TEXT NOT NULL, updated_at TEXT NOT NULL);
  CREATE TABLE import_errors (
    id INTEGER PRIMARY KEY AUTOINCREMENT, occurred_at TEXT NOT NULL, context TEXT NOT NULL, message TEXT NOT NULL);
  CREATE TABLE analysis (
    source_id TEXT PRIMARY KEY, content_style TEXT NOT NULL, confidence REAL NOT NULL, evidence_json TEXT NOT NULL,
    description TEXT, analyzer_version TEXT NOT NULL, analyzed_at TEXT NOT NULL,
    status TEXT NOT NULL CHECK (status IN ('ready', 'failed')), error TEXT);
  CREATE TABLE title_inference (
    id INTEGER PRIMARY KEY AUTOINCREMENT, source_id TEXT NOT NULL, strategy_id TEXT NOT NULL,
    ground_truth_title TEXT, inferred_title TEXT, transcript TEXT, sample_seconds REAL NOT NULL,
    transcribe_backend TEXT NOT NULL, transcribe_model TEXT NOT NULL, llm_provider TEXT, llm_model TEXT,
    similarity REAL, token_hit INTEGER, transcript_chars INTEGER NOT NULL, latency_ms INTEGER NOT NULL,
    estimated_cost_usd REAL NOT NULL, status TEXT NOT NULL CHECK (status IN ('ready', 'failed')), error TEXT,
    created_at TEXT NOT NULL);
  CREATE TABLE title_suggestions (
    source_id TEXT PRIMARY KEY, original_title TEXT, suggested_title TEXT, transcript TEXT,
    sample_start_seconds REAL NOT NULL, sample_seconds REAL NOT NULL, transcribe_backend TEXT NOT NULL,
    transcribe_model TEXT NOT NULL, llm_provider TEXT, llm_model TEXT, latency_ms INTEGER NOT NULL,
    estimated_cost_usd REAL NOT NULL, suggested_at TEXT NOT NULL,
    status TEXT NOT NULL CHECK (status IN ('ready', 'failed')), error TEXT);
  CREATE INDEX idx_title_suggestions_status ON title_suggestions (status);
  CREATE TABLE transcripts (
    source_id TEXT PRIMARY KEY, text TEXT NOT NULL, segments_json TEXT NOT NULL,
    sample_start_seconds REAL NOT NULL, sample_seconds REAL NOT NULL, is_partial INTEGER NOT NULL,
    transcribe_backend TEXT NOT NULL, transcribe_model TEXT NOT NULL, transcribed_at TEXT NOT NULL,
    status TEXT NOT NULL CHECK (status IN ('ready', 'failed')), error TEXT);
  CREATE TABLE recording_state (
    source_id TEXT PRIMARY KEY, state TEXT NOT NULL CHECK (state IN ('trashed', 'deleted')),
    updated_at TEXT NOT NULL);
  CREATE TABLE deleted_names (name_key TEXT NOT NULL, source_id TEXT, deleted_at TEXT NOT NULL);
  CREATE INDEX idx_deleted_names_source ON deleted_names (source_id);
  CREATE TABLE recording_labels (
    source_id TEXT PRIMARY KEY, category TEXT NOT NULL DEFAULT 'Uncategorized', tags_json TEXT NOT NULL DEFAULT '[]',
    reviewed INTEGER NOT NULL DEFAULT 0, updated_at TEXT NOT NULL);
  CREATE TABLE waveforms (
    source_id TEXT PRIMARY KEY, peaks_json TEXT NOT NULL, rms_json TEXT, max_amplitude REAL NOT NULL DEFAULT 0,
    resolution INTEGER NOT NULL, duration_seconds REAL, version TEXT NOT NULL, computed_at TEXT NOT NULL);
  CREATE TABLE song_groups (
    id TEXT PRIMARY KEY, name TEXT NOT NULL,
    status TEXT NOT NULL CHECK (status IN ('suggested', 'confirmed', 'dismissed')),
    created_at TEXT NOT NULL, updated_at TEXT NOT NULL);
  CREATE TABLE song_group_members (
    group_id TEXT NOT NULL REFERENCES song_groups (id) ON DELETE CASCADE, source_id TEXT NOT NULL, similarity REAL,
    added_by TEXT NOT NULL CHECK (added_by IN ('ai', 'user')), PRIMARY KEY (group_id, source_id));
  CREATE TABLE audio_embeddings (
    source_id TEXT PRIMARY KEY, model TEXT NOT NULL, vector_json TEXT NOT NULL, computed_at TEXT NOT NULL,
    status TEXT NOT NULL CHECK (status IN ('ready', 'failed')), error TEXT);
`

/** An index as a build with that schema version left it, without rows. The caller closes it. */
export function createOldIndex(path: string, version: number) {
  // better-sqlite3 creates a missing file but not a missing folder, and throws without one.
  mkdirSync(dirname(path), { recursive: true })
  const index = new Database(path)
  index.pragma('foreign_keys = OFF')
  withTransaction(index, () => {
    index.exec(FIRST_SCHEMA)
    // Steps run in the order of the array. For version 3, those numbered up to 3 run and later
    // ones are passed over.
    for (const step of MIGRATIONS) if (step.version <= version) step.up(index)
    setUserVersion(index, version)
  })
  return index
}

/**
 * For columns whose own name wouldn't do as a value, for instance because a CHECK allows only
 * certain words. A key with a table's name wins over a bare one: 'ready' would break the CHECK of
 * song_groups.status. The id of song_groups is 'group_id' because song_group_members.group_id has
 * no entry and is filled with its own name, so the two rows match.
 */
const SPECIAL_VALUES: Record<string, string> = {
  import_status: 'imported',
  status: 'ready',
  'song_groups.status': 'confirmed',
  'song_groups.id': 'group_id',
  state: 'trashed',
  'note_imports.state': 'live',
  added_by: 'user',
  target_kind: 'recording',
  origin: 'auto',
  lyric_verdict: 'maybe',
  lyric_override: 'lyrics',
  lyric_model_verdict: 'poem',
  triage: 'hold',
  evidence_json: '{"components":[{"label":"Guitar"}]}',
  tags_json: '["Mined","sung"]',
}

/**
 * TEXT has no entry, so text columns go on to the bare names in SPECIAL_VALUES.
 */
const VALUES_BY_TYPE: Record<string, unknown> = { INTEGER: 1, REAL: 1.5 }

/**
 * The filter leaves out SQLite's own tables, such as the sqlite_sequence that AUTOINCREMENT
 * brings.
 */
export const tablesOf = (index: Database.Database) =>
  index
    .prepare<[], string>(
      "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%' ORDER BY name",
    )
    .pluck()
    .all()

/** Puts one row into every table, with a value in every column. */
export function fillEveryColumn(index: Database.Database) {
  withTransaction(index, () => {
    for (const table of tablesOf(index)) {
      const columns = index.pragma(`table_info(${table})`) as { name: string; type: string }[]
      // The first match counts: song_groups.status gets 'confirmed' by its full name, reviewed
      // gets 1 by its type, analysis.status gets 'ready' by its bare name, and title gets 'title'.
      // An INTEGER or REAL column never comes to the bare names, so a special value for one needs
      // the table in its key.
      const values = columns.map(
        ({ name, type }) =>
          SPECIAL_VALUES[`${table}.${name}`] ?? VALUES_BY_TYPE[type] ?? SPECIAL_VALUES[name] ?? name,
      )
      // Arrays in a template string are joined with commas, so three columns give (?,?,?). Names
      // can't be bound as parameters, only values can.
      index
        .prepare(
          `INSERT INTO ${table} (${columns.map(({ name }) => name)}) VALUES (${columns.map(() => '?')})`,
        )
        .run(values)
    }
  })
}

/** Every row of every table. */
export const rowsOf = (index: Database.Database) =>
  Object.fromEntries(
    tablesOf(index).map((table) => [
      table,
      index.prepare<[], Record<string, unknown>>(`SELECT * FROM ${table}`).all(),
    ]),
  )
