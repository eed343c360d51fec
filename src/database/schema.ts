/**
 * The tables a new index starts with, in today's form. The others, such as `takes`, come from the steps in migrations/, and
 * some for notes from src/apple-notes/, at their first use. This runs at every opening, before those steps, so it only creates
 * what is absent, and its indexes name only columns that every earlier form of their table had. A change here needs a step in
 * migrations.ts: tables that exist stay as they are.
 */
export const SCHEMA_SQL = `
CREATE TABLE IF NOT EXISTS recordings (
  source_id TEXT PRIMARY KEY,
  device_udid TEXT NOT NULL,
  title TEXT,
  recorded_at TEXT,
  duration_seconds REAL,
  original_relative_path TEXT,
  resolved_backup_path TEXT,
  file_size_bytes INTEGER,
  deleted INTEGER,
  checksum_sha256 TEXT,
  raw_metadata_json TEXT NOT NULL,
  import_status TEXT NOT NULL DEFAULT 'pending' CHECK (import_status IN ('pending', 'imported', 'error')),
  first_imported_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
);

CREATE TABLE IF NOT EXISTS import_errors (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  occurred_at TEXT NOT NULL,
  context TEXT NOT NULL,
  message TEXT NOT NULL
);

CREATE TABLE IF NOT EXISTS analysis (
  source_id TEXT PRIMARY KEY,
  content_style TEXT NOT NULL,
  confidence REAL NOT NULL,
  evidence_json TEXT NOT NULL,
  description TEXT,
  analyzer_version TEXT NOT NULL,
  analyzed_at TEXT NOT NULL,
  status TEXT NOT NULL CHECK (status IN ('ready', 'failed')),
  error TEXT,
  suggested_category TEXT
);

CREATE TABLE IF NOT EXISTS title_inference (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  source_id TEXT NOT NULL,
  strategy_id TEXT NOT NULL,
  ground_truth_title TEXT,
  inferred_title TEXT,
  transcript TEXT,
  sample_seconds REAL NOT NULL,
  transcribe_backend TEXT NOT NULL,
  transcribe_model TEXT NOT NULL,
  llm_provider TEXT,
  llm_model TEXT,
  similarity REAL,
  token_hit INTEGER,
  transcript_chars INTEGER NOT NULL,
  latency_ms INTEGER NOT NULL,
  estimated_cost_usd REAL NOT NULL,
  status TEXT NOT NULL CHECK (status IN ('ready', 'failed')),
  error TEXT,
  created_at TEXT NOT NULL
);

CREATE TABLE IF NOT EXISTS title_suggestions (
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
  user_edited INTEGER NOT NULL DEFAULT 0,
  machine_title TEXT
);

CREATE TABLE IF NOT EXISTS transcripts (
  source_id TEXT PRIMARY KEY,
  text TEXT NOT NULL,
  segments_json TEXT NOT NULL,
  original_text TEXT,
  original_segments_json TEXT,
  sample_start_seconds REAL NOT NULL,
  sample_seconds REAL NOT NULL,
  is_partial INTEGER NOT NULL,
  user_edited INTEGER NOT NULL DEFAULT 0,
  speech_kind TEXT,
  vocals_separated INTEGER NOT NULL DEFAULT 0,
  transcribe_backend TEXT NOT NULL,
  transcribe_model TEXT NOT NULL,
  transcribed_at TEXT NOT NULL,
  status TEXT NOT NULL CHECK (status IN ('ready', 'failed')),
  error TEXT,
  words_json TEXT
);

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

CREATE TABLE IF NOT EXISTS recording_state (
  source_id TEXT PRIMARY KEY,
  state TEXT NOT NULL CHECK (state IN ('trashed', 'deleted')),
  updated_at TEXT NOT NULL
);

CREATE TABLE IF NOT EXISTS deleted_names (
  source_id TEXT PRIMARY KEY,
  name_key TEXT NOT NULL,
  raw_name_key TEXT,
  deleted_at TEXT NOT NULL
);

CREATE TABLE IF NOT EXISTS recording_labels (
  source_id TEXT PRIMARY KEY,
  category TEXT NOT NULL DEFAULT 'Uncategorized',
  tags_json TEXT NOT NULL DEFAULT '[]',
  reviewed INTEGER NOT NULL DEFAULT 0,
  rating INTEGER,
  note TEXT NOT NULL DEFAULT '',
  trim_start_seconds REAL,
  trim_end_seconds REAL,
  updated_at TEXT NOT NULL
);

CREATE TABLE IF NOT EXISTS waveforms (
  source_id TEXT PRIMARY KEY,
  peaks_json TEXT NOT NULL,
  rms_json TEXT,
  max_amplitude REAL NOT NULL DEFAULT 0,
  resolution INTEGER NOT NULL,
  duration_seconds REAL,
  version TEXT NOT NULL,
  computed_at TEXT NOT NULL
);

CREATE INDEX IF NOT EXISTS idx_analysis_status ON analysis (status);
CREATE INDEX IF NOT EXISTS idx_recording_state_state ON recording_state (state);
CREATE INDEX IF NOT EXISTS idx_recording_labels_category ON recording_labels (category);
CREATE INDEX IF NOT EXISTS idx_recording_labels_reviewed ON recording_labels (reviewed);
CREATE INDEX IF NOT EXISTS idx_title_inference_source ON title_inference (source_id);
CREATE INDEX IF NOT EXISTS idx_title_inference_strategy ON title_inference (strategy_id);
CREATE INDEX IF NOT EXISTS idx_title_suggestions_status ON title_suggestions (status);
CREATE INDEX IF NOT EXISTS idx_transcripts_status ON transcripts (status);
CREATE INDEX IF NOT EXISTS idx_waveforms_version ON waveforms (version);

CREATE TABLE IF NOT EXISTS song_groups (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL,
  status TEXT NOT NULL CHECK (status IN ('suggested', 'confirmed', 'dismissed')),
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
);

CREATE TABLE IF NOT EXISTS song_group_members (
  group_id TEXT NOT NULL REFERENCES song_groups (id) ON DELETE CASCADE,
  source_id TEXT NOT NULL,
  similarity REAL,
  added_by TEXT NOT NULL CHECK (added_by IN ('ai', 'user')),
  PRIMARY KEY (group_id, source_id)
);

CREATE TABLE IF NOT EXISTS audio_embeddings (
  source_id TEXT PRIMARY KEY,
  model TEXT NOT NULL,
  vector_json TEXT NOT NULL,
  computed_at TEXT NOT NULL,
  status TEXT NOT NULL CHECK (status IN ('ready', 'failed')),
  error TEXT
);

CREATE INDEX IF NOT EXISTS idx_song_groups_status ON song_groups (status);
CREATE INDEX IF NOT EXISTS idx_song_group_members_source ON song_group_members (source_id);
CREATE INDEX IF NOT EXISTS idx_audio_embeddings_status ON audio_embeddings (status);

CREATE TABLE IF NOT EXISTS apple_notes (
  note_id TEXT PRIMARY KEY,
  title TEXT,
  body_text TEXT NOT NULL,
  folder TEXT NOT NULL,
  created_at TEXT,
  modified_at TEXT,
  synced_at TEXT NOT NULL,
  lyric_verdict TEXT CHECK (lyric_verdict IN ('lyrics', 'maybe', 'not')),
  lyric_score REAL,
  lyric_override TEXT CHECK (lyric_override IN ('lyrics', 'not')),
  triage TEXT CHECK (triage IN ('keep', 'hold', 'trash')),
  derived_from_note_id TEXT,
  machine_title TEXT,
  title_user_edited INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS apple_note_links (
  note_id TEXT NOT NULL REFERENCES apple_notes (note_id) ON DELETE CASCADE,
  target_kind TEXT NOT NULL CHECK (target_kind IN ('recording', 'group')),
  target_id TEXT NOT NULL,
  score REAL,
  origin TEXT NOT NULL DEFAULT 'user' CHECK (origin IN ('user', 'auto', 'dismissed')),
  PRIMARY KEY (note_id, target_kind, target_id)
);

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
CREATE INDEX IF NOT EXISTS idx_sync_outbox_source ON sync_outbox (source_id, type);

CREATE TABLE IF NOT EXISTS sync_supplied_audio (
  source_id TEXT PRIMARY KEY,
  size_bytes INTEGER NOT NULL,
  supplied_at TEXT NOT NULL
);

CREATE TABLE IF NOT EXISTS snippets (
  source_id TEXT PRIMARY KEY,
  parent_source_id TEXT NOT NULL,
  parent_title TEXT,
  parent_recorded_at TEXT,
  start_seconds REAL NOT NULL,
  end_seconds REAL NOT NULL,
  created_at TEXT NOT NULL
);
CREATE INDEX IF NOT EXISTS idx_snippets_parent ON snippets (parent_source_id);

CREATE TABLE IF NOT EXISTS recording_effects (
  source_id TEXT PRIMARY KEY,
  settings_json TEXT NOT NULL,
  updated_at TEXT NOT NULL
);

CREATE TABLE IF NOT EXISTS sync_publish_state (
  id INTEGER PRIMARY KEY CHECK (id = 1),
  backfilled_at TEXT,
  backfilled_ops INTEGER NOT NULL DEFAULT 0
);

CREATE INDEX IF NOT EXISTS idx_apple_notes_folder ON apple_notes (folder);
CREATE INDEX IF NOT EXISTS idx_apple_notes_modified ON apple_notes (modified_at);
CREATE INDEX IF NOT EXISTS idx_apple_note_links_target ON apple_note_links (target_kind, target_id);
`
