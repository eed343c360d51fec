import { USER_MADE_PREFIXES } from '../shared/sourceIds.ts'
import type { WritableIndex } from './access.ts'
import { CURRENT_SCHEMA_VERSION } from './migrations.ts'
import { getUserVersion, setUserVersion } from './runMigrations.ts'
import { withTransaction } from './transaction.ts'

/** What the index holds of single recordings, apart from what must outlive a fresh start. */
export const PER_RECORDING_TABLES = [
  'audio_embeddings',
  'analysis',
  'title_suggestions',
  'transcripts',
  'recording_state',
  'recording_labels',
  'recording_effects',
  'saved_texts',
  'typed_words',
  'waveforms',
  'snippets',
  'takes',
  'recordings',
]

/** Takes the index back to what a new user's first listing finds, but leaves everything about tracks made in the app. */
export function resetFirstUseIndex(index: WritableIndex) {
  withTransaction(index, () => {
    for (const table of ['song_group_members', 'song_groups', 'title_inference', 'import_errors']) {
      index.prepare(`DELETE FROM ${table}`).run()
    }
    const notUserMade = USER_MADE_PREFIXES.map(() => 'source_id NOT LIKE ?').join(' AND ')
    for (const table of PER_RECORDING_TABLES) {
      index
        .prepare<string[]>(`DELETE FROM ${table} WHERE ${notUserMade}`)
        .run(...USER_MADE_PREFIXES.map((prefix) => `${prefix}%`))
    }
    // A newer app's number would bring back the screen that offered the fresh start, now with the data gone.
    if (getUserVersion(index) > CURRENT_SCHEMA_VERSION) setUserVersion(index, CURRENT_SCHEMA_VERSION)
  })
}
