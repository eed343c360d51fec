/*
 * Writes a recording's waveform and reads it back by source id, with both statements built from
 * one map of fields to columns.
 */
import type { ReadableIndex, WritableIndex } from './access.ts'
import { selectList, upsertSql } from './recordSql.ts'

/** A recording's envelope, its lists kept as the JSON texts they came as. */
export interface WaveformRow {
  sourceId: string
  peaksJson: string
  rmsJson: string | null
  maxAmplitude: number
  /** The number of buckets. */
  resolution: number
  durationSeconds: number | null
  /** How the buckets were made. */
  version: string
  computedAt: string
}

/**
 * `satisfies` makes the compiler ask for a column for every field of the row, so a new field can't
 * be forgotten here.
 */
const COLUMNS = {
  sourceId: 'source_id',
  peaksJson: 'peaks_json',
  rmsJson: 'rms_json',
  maxAmplitude: 'max_amplitude',
  resolution: 'resolution',
  durationSeconds: 'duration_seconds',
  version: 'version',
  computedAt: 'computed_at',
} as const satisfies Record<keyof WaveformRow, string>

export function upsertWaveform(index: WritableIndex, waveform: Omit<WaveformRow, 'computedAt'>) {
  // The time is set at the write and after the spread, so it wins over one that a wider object
  // might bring along.
  index.prepare(upsertSql('waveforms', COLUMNS)).run({ ...waveform, computedAt: new Date().toISOString() })
}

export function getWaveform(index: ReadableIndex, sourceId: string) {
  const row = index
    .prepare<[string], WaveformRow>(`SELECT ${selectList(COLUMNS)} FROM waveforms WHERE source_id = ?`)
    .get(sourceId)
  // The driver answers undefined when there is no row; callers get null.
  return row ?? null
}
