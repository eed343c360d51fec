import type { ReadableIndex } from '../database/access.ts'
import { jsonList } from '../database/json.ts'
import { getWaveform, upsertWaveform } from '../database/waveforms.ts'
import type { WithIndex } from '../database/withIndex.ts'
import { atMost } from '../runtime/atMost.ts'
import { computePeaks, PEAKS_VERSION, type PeakBuckets } from './peaks.ts'

/** What a recording's waveform is drawn from. */
export interface WaveformEnvelope extends Omit<PeakBuckets, 'version'> {
  computedAt: string
}

export interface WaveformRequest {
  sourceId: string
  audioPath: string
  /** Kept beside the envelope: a recording of another length is another sound. */
  durationSeconds: number | null
  /** Makes the envelope anew, for audio that may have changed. */
  force?: boolean
}

/** Each holds all the sound of its take in memory. */
const whenFree = atMost(4)

const isNumber = (value: unknown) => typeof value === 'number'

function storedEnvelope(
  index: ReadableIndex,
  { sourceId, durationSeconds }: WaveformRequest,
): WaveformEnvelope | null {
  const row = getWaveform(index, sourceId)
  const peaks = jsonList(row?.peaksJson).filter(isNumber)
  if (row?.version !== PEAKS_VERSION || peaks.length === 0) return null
  if (row.durationSeconds !== durationSeconds) return null
  const { maxAmplitude, resolution, computedAt } = row
  return { peaks, rms: jsonList(row.rmsJson).filter(isNumber), maxAmplitude, resolution, computedAt }
}

/** Answers the stored envelope of a recording, or makes and stores it. */
export async function ensureWaveform(
  withIndex: WithIndex,
  request: WaveformRequest,
): Promise<WaveformEnvelope> {
  const { sourceId, audioPath, durationSeconds, force = false } = request
  const stored = force ? null : withIndex((index) => storedEnvelope(index, request))
  if (stored) return stored
  const { version, ...envelope } = await whenFree(() => computePeaks(audioPath))
  const { peaks, rms, ...facts } = envelope
  const lists = { peaksJson: JSON.stringify(peaks), rmsJson: JSON.stringify(rms) }
  withIndex((index) => upsertWaveform(index, { sourceId, ...lists, ...facts, durationSeconds, version }))
  return { ...envelope, computedAt: new Date().toISOString() }
}
