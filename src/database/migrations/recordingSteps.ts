import type { WritableIndex } from '../access.ts'
import { addMissingColumns, columnsOf } from '../columns.ts'
import { syncCategoryTags } from '../labels.ts'

/** Machine words from before edits were tracked count as their own originals. */
export function migrateTranscriptColumns(index: WritableIndex) {
  if (!columnsOf(index, 'transcripts').length) return
  addMissingColumns(index, 'transcripts', {
    user_edited: 'INTEGER NOT NULL DEFAULT 0',
    original_text: 'TEXT',
    original_segments_json: 'TEXT',
    speech_kind: 'TEXT',
  })
  index.exec(`
    UPDATE transcripts SET original_text = text, original_segments_json = segments_json
     WHERE original_segments_json IS NULL AND status = 'ready'
  `)
}

export function migrateTitleSuggestionColumns(index: WritableIndex) {
  addMissingColumns(index, 'title_suggestions', { user_edited: 'INTEGER NOT NULL DEFAULT 0' })
}

export function migrateRatingColumn(index: WritableIndex) {
  addMissingColumns(index, 'recording_labels', { rating: 'INTEGER' })
}

export function migrateStemSeparation(index: WritableIndex) {
  index.exec(`
    CREATE TABLE IF NOT EXISTS stem_analysis (
      source_id TEXT NOT NULL,
      stem TEXT NOT NULL,
      content_style TEXT,
      confidence REAL,
      components_json TEXT NOT NULL DEFAULT '[]',
      separator_model TEXT NOT NULL,
      analyzer_version TEXT NOT NULL,
      analyzed_at TEXT NOT NULL,
      PRIMARY KEY (source_id, stem)
    );
    CREATE INDEX IF NOT EXISTS idx_stem_analysis_source ON stem_analysis (source_id);
  `)
  addMissingColumns(index, 'transcripts', { vocals_separated: 'INTEGER NOT NULL DEFAULT 0' })
}

/** SQLite can't widen a CHECK, so the table is built anew. `machine_title` is younger and comes with its own step. */
export function migrateTitleSuggestionSkippedSemantic(index: WritableIndex) {
  const definition = index
    .prepare<[], string>("SELECT sql FROM sqlite_master WHERE type = 'table' AND name = 'title_suggestions'")
    .pluck()
    .get()
  if (!definition || definition.includes('skipped_semantic')) return
  const unchanged = `source_id, original_title, suggested_title, transcript, sample_start_seconds, sample_seconds,
    transcribe_backend, transcribe_model, llm_provider, llm_model, latency_ms, estimated_cost_usd, suggested_at,
    status, error`
  index.exec(`
    CREATE TABLE title_suggestions_new (
      source_id TEXT PRIMARY KEY,
      original_title TEXT,
      suggested_title TEXT,
      transcript TEXT,
      sample_start_seconds REAL NOT NULL,
      sample_seconds REAL NOT NULL,
      transcribe_backend TEXT NOT NULL,
      transcribe_model TEXT NOT NULL,
      llm_provider TEXT,
      llm_model TEXT,
      latency_ms INTEGER NOT NULL,
      estimated_cost_usd REAL NOT NULL,
      suggested_at TEXT NOT NULL,
      status TEXT NOT NULL CHECK (status IN ('ready', 'failed', 'skipped_semantic')),
      error TEXT,
      user_edited INTEGER NOT NULL DEFAULT 0
    );
    INSERT INTO title_suggestions_new (${unchanged}, user_edited)
      SELECT ${unchanged}, coalesce(user_edited, 0) FROM title_suggestions;
    DROP TABLE title_suggestions;
    ALTER TABLE title_suggestions_new RENAME TO title_suggestions;
    CREATE INDEX IF NOT EXISTS idx_title_suggestions_status ON title_suggestions (status);
  `)
}

export function migrateRecordingNoteColumn(index: WritableIndex) {
  addMissingColumns(index, 'recording_labels', { note: "TEXT NOT NULL DEFAULT ''" })
}

export function migrateAnalysisSuggestedCategory(index: WritableIndex) {
  addMissingColumns(index, 'analysis', { suggested_category: 'TEXT' })
}

/** Derives the category tags of every analysed recording anew; run again whenever their derivation changes. */
export function migrateCategoryTagsBackfill(index: WritableIndex) {
  if (!columnsOf(index, 'analysis').length) return
  const analysed = index.prepare<[], string>('SELECT source_id FROM analysis').pluck().all()
  for (const sourceId of analysed) syncCategoryTags(index, sourceId)
}

export function migrateRecordingTrimColumns(index: WritableIndex) {
  addMissingColumns(index, 'recording_labels', { trim_start_seconds: 'REAL', trim_end_seconds: 'REAL' })
}

/**
 * A deletion belongs to one recording. The old table could also block a name for every recording that bears it; those
 * rows have no `source_id` and end here.
 */
export function migrateDeletedNamesSourceIdPk(index: WritableIndex) {
  const columns = columnsOf(index, 'deleted_names')
  if (!columns.length) return
  const keyedBySource = columns.some((column) => column.name === 'source_id' && column.pk === 1)
  if (keyedBySource && columns.some((column) => column.name === 'raw_name_key')) return
  index.exec(`
    CREATE TABLE deleted_names_new (
      source_id TEXT PRIMARY KEY,
      name_key TEXT NOT NULL,
      raw_name_key TEXT,
      deleted_at TEXT NOT NULL
    );
    -- Beside max(), SQLite takes the other columns from the row that has it.
    INSERT INTO deleted_names_new (source_id, name_key, deleted_at)
      SELECT source_id, name_key, max(deleted_at) FROM deleted_names WHERE source_id IS NOT NULL GROUP BY source_id;
    DROP TABLE deleted_names;
    ALTER TABLE deleted_names_new RENAME TO deleted_names;
    DROP INDEX IF EXISTS idx_deleted_names_source;
  `)
}

export function migrateTranscriptWordsJson(index: WritableIndex) {
  addMissingColumns(index, 'transcripts', { words_json: 'TEXT' })
}

export function migrateTitleSuggestionMachineTitle(index: WritableIndex) {
  addMissingColumns(index, 'title_suggestions', { machine_title: 'TEXT' })
}

export function migrateSnippets(index: WritableIndex) {
  index.exec(`
    CREATE TABLE IF NOT EXISTS snippets (
      source_id TEXT PRIMARY KEY,
      parent_source_id TEXT NOT NULL,
      parent_title TEXT,
      start_seconds REAL NOT NULL,
      end_seconds REAL NOT NULL,
      created_at TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_snippets_parent ON snippets (parent_source_id);
  `)
}

export function migrateSnippetParentRecordedAt(index: WritableIndex) {
  addMissingColumns(index, 'snippets', { parent_recorded_at: 'TEXT' })
}

/**
 * The takes of a family; the track recorded of is take 1 and has no row. Rows outlive their audio, so a number is never
 * handed out twice.
 */
export function migrateTakes(index: WritableIndex) {
  index.exec(`
    CREATE TABLE IF NOT EXISTS takes (
      source_id TEXT PRIMARY KEY,
      family_source_id TEXT NOT NULL,
      recorded_from_source_id TEXT NOT NULL,
      take_number INTEGER NOT NULL,
      family_title TEXT,
      recorded_at TEXT NOT NULL,
      UNIQUE (family_source_id, take_number)
    );
    CREATE INDEX IF NOT EXISTS idx_takes_family ON takes (family_source_id);
  `)
}

/** Older takes get the name they were given then, comma and all: only a take that still bears it follows its family. */
export function migrateTakeFamilyName(index: WritableIndex) {
  if (!addMissingColumns(index, 'takes', { family_name: 'TEXT' }).length) return
  index.exec(`
    UPDATE takes SET family_name =
      CASE WHEN trim(coalesce(family_title, '')) = '' THEN '' ELSE trim(family_title) || ', ' END
      || 'Take ' || take_number
  `)
}

/** The log of the Pro build's routing rules. Every index has the table; only that build reads and writes it. */
export function migrateRoutingDeliveries(index: WritableIndex) {
  index.exec(`
    CREATE TABLE IF NOT EXISTS routing_deliveries (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      source_id TEXT NOT NULL,
      rule_id TEXT NOT NULL,
      rule_name TEXT NOT NULL,
      destination TEXT NOT NULL,
      status TEXT NOT NULL,
      detail TEXT NOT NULL DEFAULT '',
      matched_json TEXT NOT NULL DEFAULT '[]',
      created_at TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_routing_deliveries_source ON routing_deliveries (source_id, rule_id);
    CREATE INDEX IF NOT EXISTS idx_routing_deliveries_created ON routing_deliveries (created_at);
  `)
}

export function migrateRecordingEffects(index: WritableIndex) {
  index.exec(`
    CREATE TABLE IF NOT EXISTS recording_effects (
      source_id TEXT PRIMARY KEY,
      settings_json TEXT NOT NULL,
      updated_at TEXT NOT NULL
    );
  `)
}

export function migrateSavedTexts(index: WritableIndex) {
  index.exec(`
    CREATE TABLE IF NOT EXISTS saved_texts (
      source_id TEXT NOT NULL,
      n INTEGER NOT NULL,
      text TEXT NOT NULL,
      segments_json TEXT NOT NULL,
      saved_at TEXT NOT NULL,
      PRIMARY KEY (source_id, n)
    )
  `)
}

export function migrateTypedWords(index: WritableIndex) {
  index.exec(`
    CREATE TABLE IF NOT EXISTS typed_words (
      source_id TEXT PRIMARY KEY,
      segments_json TEXT NOT NULL,
      combined_text TEXT
    )
  `)
}
