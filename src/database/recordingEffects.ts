import { isRecord } from '../shared/isRecord.ts'
import type { ReadableIndex, WritableIndex } from './access.ts'
import { jsonObject } from './json.ts'
import { withTransaction } from './transaction.ts'

/** The player's effect settings of one recording, kept as the window sends them. */
export type RecordingEffects = Record<string, unknown>

const MAX_SETTINGS_JSON = 16 * 1024

export const isRecordingEffectsJson = (value: unknown): value is RecordingEffects =>
  isRecord(value) && JSON.stringify(value).length <= MAX_SETTINGS_JSON

/** Every recording's effects by its id; one that isn't here plays flat. */
export function listRecordingEffects(index: ReadableIndex): Record<string, RecordingEffects> {
  const rows = index
    .prepare<[], { sourceId: string; settings: string }>(
      'SELECT source_id AS sourceId, settings_json AS settings FROM recording_effects',
    )
    .all()
  return Object.fromEntries(
    rows.flatMap(({ sourceId, settings }) => {
      const effects = jsonObject(settings)
      return isRecordingEffectsJson(effects) ? [[sourceId, effects]] : []
    }),
  )
}

/**
 * Stores settings, and with null takes them away; what isn't a settings object is passed over. With `onlyMissing`
 * nothing that is stored changes.
 */
export function writeRecordingEffects(
  index: WritableIndex,
  changes: Record<string, unknown>,
  { onlyMissing = false, now = new Date().toISOString() } = {},
) {
  const remove = index.prepare('DELETE FROM recording_effects WHERE source_id = ?')
  const write = index.prepare(`
    INSERT INTO recording_effects (source_id, settings_json, updated_at) VALUES (?, ?, ?)
    ON CONFLICT (source_id) DO ${
      onlyMissing
        ? 'NOTHING'
        : 'UPDATE SET settings_json = excluded.settings_json, updated_at = excluded.updated_at'
    }`)
  withTransaction(index, () => {
    for (const [sourceId, settings] of Object.entries(changes)) {
      if (!sourceId) continue
      if (settings === null) {
        if (!onlyMissing) remove.run(sourceId)
      } else if (isRecordingEffectsJson(settings)) write.run(sourceId, JSON.stringify(settings), now)
    }
  })
}
