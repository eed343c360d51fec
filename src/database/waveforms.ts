import type { ReadableIndex, WritableIndex } from './access.ts'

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

export function upsertWaveform(index: WritableIndex, waveform: Omit<WaveformRow, 'computedAt'>) {
  index
    .prepare(
      `INSERT INTO waveforms
         (source_id, peaks_json, rms_json, max_amplitude, resolution, duration_seconds, version, computed_at)
       VALUES
         (@sourceId, @peaksJson, @rmsJson, @maxAmplitude, @resolution, @durationSeconds, @version, @computedAt)
       ON CONFLICT (source_id) DO UPDATE SET
         peaks_json = excluded.peaks_json, rms_json = excluded.rms_json,
         max_amplitude = excluded.max_amplitude, resolution = excluded.resolution,
         duration_seconds = excluded.duration_seconds, version = excluded.version,
         computed_at = excluded.computed_at`,
    )
    .run({ ...waveform, computedAt: new Date().toISOString() })
}

export function getWaveform(index: ReadableIndex, sourceId: string) {
  const row = index
    .prepare<[string], WaveformRow>(
      `SELECT source_id AS sourceId, peaks_json AS peaksJson, rms_json AS rmsJson, max_amplitude AS maxAmplitude,
              resolution, duration_seconds AS durationSeconds, version, computed_at AS computedAt
         FROM waveforms WHERE source_id = ?`,
    )
    .get(sourceId)
  return row ?? null
}
