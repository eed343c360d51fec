/*
 * Lists, in order, the steps that bring an index from an older schema version to the current one,
 * each with its number, a name and the function that makes the change. An index at some version
 * still needs the steps with higher numbers, and each step builds on the tables as the earlier
 * ones left them. Loading this runs none of them. The current version is worked out from the list,
 * so adding a step at the end is what raises it.
 */
import type { WritableIndex } from './access.ts'
import {
  migrateAppleNoteCopies,
  migrateAppleNoteLinkOrigin,
  migrateAppleNoteLyricColumns,
  migrateAppleNoteLyricModel,
  migrateAppleNotesTables,
  migrateAppleNoteTriage,
  migrateNoteImports,
} from './migrations/noteSteps.ts'
import {
  migrateAnalysisSuggestedCategory,
  migrateCategoryTagsBackfill,
  migrateDeletedNamesSourceIdPk,
  migrateRatingColumn,
  migrateRecordingEffects,
  migrateRecordingNoteColumn,
  migrateRecordingTrimColumns,
  migrateRoutingDeliveries,
  migrateSavedTexts,
  migrateSnippetParentRecordedAt,
  migrateSnippets,
  migrateStemSeparation,
  migrateTakeFamilyName,
  migrateTakes,
  migrateTitleSuggestionColumns,
  migrateTitleSuggestionMachineTitle,
  migrateTitleSuggestionSkippedSemantic,
  migrateTranscriptColumns,
  migrateTranscriptWordsJson,
  migrateTypedWords,
} from './migrations/recordingSteps.ts'
import {
  migratePhoneTranscriptions,
  migrateProcessingRequests,
  migrateSuppliedAudio,
  migrateSyncAnnounced,
  migrateSyncOutbox,
  migrateTranscriptsBackfilled,
} from './migrations/syncSteps.ts'

interface Migration {
  /**
   * The version an index has reached once this step is done: one at 27 still needs 28 and all that
   * follow. Numbers start at 1 and go up by one in the order of the list, so a new step takes the
   * next free number.
   */
  version: number
  /**
   * Tells steps apart even where they share a function, as 9 and 30 do. The second run derives the
   * tags again for indexes that went through step 9 long before.
   */
  name: string
  /**
   * May count only on what the base script and earlier steps provide. Step 9, for one, meets older
   * tables whose trim columns come with step 10, so `syncCategoryTags` can't name those. There is
   * no way back down.
   */
  up: (index: WritableIndex) => void
}

/**
 * What brings an older index to today's form, in order. A new index runs them all after the base script, so each must
 * be harmless where its change is already made. A step that has shipped never changes: indexes that ran it won't run it
 * again.
 */
export const MIGRATIONS: readonly Migration[] = [
  { version: 1, name: 'transcript_columns', up: migrateTranscriptColumns },
  { version: 2, name: 'title_suggestion_columns', up: migrateTitleSuggestionColumns },
  { version: 3, name: 'rating_column', up: migrateRatingColumn },
  { version: 4, name: 'apple_notes_tables', up: migrateAppleNotesTables },
  { version: 5, name: 'stem_separation', up: migrateStemSeparation },
  { version: 6, name: 'title_suggestion_skipped_semantic', up: migrateTitleSuggestionSkippedSemantic },
  { version: 7, name: 'recording_note_column', up: migrateRecordingNoteColumn },
  { version: 8, name: 'analysis_suggested_category', up: migrateAnalysisSuggestedCategory },
  { version: 9, name: 'category_tags_backfill', up: migrateCategoryTagsBackfill },
  { version: 10, name: 'recording_trim_columns', up: migrateRecordingTrimColumns },
  { version: 11, name: 'deleted_names_source_id_pk', up: migrateDeletedNamesSourceIdPk },
  { version: 12, name: 'apple_note_lyric_columns', up: migrateAppleNoteLyricColumns },
  { version: 13, name: 'transcript_words_json', up: migrateTranscriptWordsJson },
  { version: 14, name: 'title_suggestion_machine_title', up: migrateTitleSuggestionMachineTitle },
  { version: 15, name: 'apple_note_triage', up: migrateAppleNoteTriage },
  { version: 16, name: 'apple_note_copies', up: migrateAppleNoteCopies },
  { version: 17, name: 'apple_note_link_origin', up: migrateAppleNoteLinkOrigin },
  { version: 18, name: 'sync_outbox', up: migrateSyncOutbox },
  { version: 19, name: 'sync_supplied_audio', up: migrateSuppliedAudio },
  { version: 20, name: 'snippets', up: migrateSnippets },
  { version: 21, name: 'snippet_parent_recorded_at', up: migrateSnippetParentRecordedAt },
  { version: 22, name: 'apple_note_lyric_model', up: migrateAppleNoteLyricModel },
  { version: 23, name: 'sync_announced', up: migrateSyncAnnounced },
  { version: 24, name: 'processing_requests', up: migrateProcessingRequests },
  { version: 25, name: 'sync_transcripts_backfilled', up: migrateTranscriptsBackfilled },
  { version: 26, name: 'phone_transcriptions', up: migratePhoneTranscriptions },
  { version: 27, name: 'takes', up: migrateTakes },
  { version: 28, name: 'take_family_name', up: migrateTakeFamilyName },
  { version: 29, name: 'routing_deliveries', up: migrateRoutingDeliveries },
  { version: 30, name: 'category_tags_sung_or_spoken', up: migrateCategoryTagsBackfill },
  { version: 31, name: 'recording_effects', up: migrateRecordingEffects },
  { version: 32, name: 'saved_texts', up: migrateSavedTexts },
  { version: 33, name: 'typed_words', up: migrateTypedWords },
  { version: 34, name: 'note_imports', up: migrateNoteImports },
]

/**
 * The highest number in the list, 34 with the steps above. The list must never be empty, as
 * `Math.max` of nothing is minus infinity.
 */
export const CURRENT_SCHEMA_VERSION = Math.max(...MIGRATIONS.map((step) => step.version))
