import { existsSync } from 'node:fs'
import { appVersion } from '../app/buildInfo.ts'
import { logger } from '../diagnostics/logger.ts'
import { IMPORT_FOLDER_DEVICE_ID } from '../library/sources/importFolder.ts'
import { TAKE_DEVICE_ID } from '../library/sources/takeSource.ts'
import { macModel } from '../runtime/macModel.ts'
import { isNewRecordingId } from '../shared/sourceIds.ts'
import type { CaptureBlock } from '../shared/syncOp.ts'
import type { BackfillTake } from './backfillTake.ts'
import { type CaptureFacts, probeCapture } from './captureProbe.ts'

/** Each takes a moment, and a whole library may be new to the phone. */
const PROBES_PER_PASS = 50

/** The app made these itself, so the phone gets a master of them and all that is known of how they were made. */
export const isNewRecording = ({ sourceId, deviceId }: Pick<BackfillTake, 'sourceId' | 'deviceId'>) =>
  isNewRecordingId(sourceId) && deviceId === TAKE_DEVICE_ID

/** Null while the file isn't on this Mac. */
const probeIfHere = async ({ audioPath }: BackfillTake) =>
  audioPath !== null && existsSync(audioPath) ? probeCapture(audioPath) : null

const captureOfNewRecording = ({ recorded }: BackfillTake, probed: CaptureFacts | null): CaptureBlock => ({
  audioFormat: probed?.audioFormat ?? 'aac',
  sampleRate: probed?.sampleRate || recorded?.sampleRate || 48_000,
  channels: probed?.channels ?? recorded?.channels ?? 1,
  bitrate: probed?.bitrate ?? null,
  bitDepth: null,
  inputRoute: recorded?.inputName ?? null,
  deviceModel: macModel(),
  appVersion: appVersion(),
  imported: false,
})

/** How recordings were made, for their announcement. One that can't be described is announced without. */
export async function gatherCapture(takes: readonly BackfillTake[]) {
  const blocks = new Map<string, CaptureBlock>()
  for (const take of takes.filter(isNewRecording)) {
    blocks.set(take.sourceId, captureOfNewRecording(take, await probeIfHere(take)))
  }
  const others = takes.filter(
    (take) => !isNewRecording(take) && take.audioPath !== null && existsSync(take.audioPath),
  )
  const probed = others.slice(0, PROBES_PER_PASS)
  for (const take of probed) {
    const facts = await probeIfHere(take)
    if (facts) blocks.set(take.sourceId, { ...facts, imported: take.deviceId === IMPORT_FOLDER_DEVICE_ID })
  }
  if (probed.length) logger.info('sync.capture_probed', { probed: probed.length, described: blocks.size })
  return blocks
}
