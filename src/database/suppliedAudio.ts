/*
 * Remembers the size and time of the audio last supplied for each recording, and lists these
 * entries by source id.
 */
import type { ReadableIndex, WritableIndex } from './access.ts'

/** A recording whose audio this Mac has copied into the sync container for the phone. */
export interface SuppliedAudioRow {
  sourceId: string
  sizeBytes: number
  suppliedAt: string
}

export const listSuppliedAudio = (index: ReadableIndex) =>
  new Map(
    index
      .prepare<[], SuppliedAudioRow>(
        `SELECT source_id AS sourceId, size_bytes AS sizeBytes, supplied_at AS suppliedAt
         FROM sync_supplied_audio`,
      )
      .all()
      .map((row) => [row.sourceId, row]),
  )

export function recordSuppliedAudio(
  index: WritableIndex,
  { sourceId, sizeBytes }: Pick<SuppliedAudioRow, 'sourceId' | 'sizeBytes'>,
) {
  // The source id is the primary key, so a repeat replaces the whole row: size 10 gives way to 20,
  // and the time is new too.
  index
    .prepare(
      'INSERT OR REPLACE INTO sync_supplied_audio (source_id, size_bytes, supplied_at) VALUES (?, ?, ?)',
    )
    .run(sourceId, sizeBytes, new Date().toISOString())
}
