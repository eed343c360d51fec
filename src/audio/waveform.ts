import type { WritableIndex } from '../database/access.ts'
import { jsonList } from '../database/json.ts'
import { openWorkbenchIndex } from '../database/open.ts'
import { getWaveform, upsertWaveform } from '../database/waveforms.ts'
import { WORKBENCH_INDEX_DB_PATH } from '../filesystem/paths.ts'
import { computePeaks, PEAKS_VERSION, type PeakBuckets } from './peaks.ts'

/** What a recording's waveform is drawn from. */
export interface WaveformEnvelope extends Omit<PeakBuckets, 'version'> {
  computedAt: string
}

export interface WaveformRequest {
  sourceId: string
  audioPath: string
  /** Kept beside the envelope. */
  durationSeconds: number | null
  /** Makes the envelope anew, for audio that may have changed. */
  force?: boolean
  /** An open index; without one the library's is opened for the time it takes. */
  db?: WritableIndex
}

const isNumber = (value: unknown) => typeof value === 'number'

function storedEnvelope(db: WritableIndex, sourceId: string): WaveformEnvelope | null {
  const row = getWaveform(db, sourceId)
  const peaks = jsonList(row?.peaksJson).filter(isNumber)
  if (row?.version !== PEAKS_VERSION || peaks.length === 0) return null
  const { maxAmplitude, resolution, computedAt } = row
  return { peaks, rms: jsonList(row.rmsJson).filter(isNumber), maxAmplitude, resolution, computedAt }
}

async function ensureIn(db: WritableIndex, request: WaveformRequest): Promise<WaveformEnvelope> {
  const { sourceId, audioPath, durationSeconds, force = false } = request
  const stored = force ? null : storedEnvelope(db, sourceId)
  if (stored) return stored
  const { version, ...envelope } = await computePeaks(audioPath)
  const { peaks, rms, ...facts } = envelope
  const lists = { peaksJson: JSON.stringify(peaks), rmsJson: JSON.stringify(rms) }
  upsertWaveform(db, { sourceId, ...lists, ...facts, durationSeconds, version })
  return { ...envelope, computedAt: new Date().toISOString() }
}

/** Answers the stored envelope of a recording, or makes and stores it. */
export async function ensureWaveform(request: WaveformRequest) {
  if (request.db) return ensureIn(request.db, request)
  const db = openWorkbenchIndex(WORKBENCH_INDEX_DB_PATH)
  try {
    return await ensureIn(db, request)
  } finally {
    db.close()
  }
}
