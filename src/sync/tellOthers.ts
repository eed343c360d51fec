import { listAnnouncedSourceIds } from '../database/outbox.ts'
import { listRequestedSourceIdsForSupply } from '../database/processingRequests.ts'
import { listProcessedSourceIds } from '../database/progress.ts'
import { logger } from '../diagnostics/logger.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { backfillOutbox, backfillTranscripts } from './backfillOutbox.ts'
import { type BackfillTake, isFromThisMac } from './backfillTake.ts'
import { gatherCapture, isNewRecording } from './gatherCapture.ts'
import { ingestProcessingRequests } from './ingestRequests.ts'
import { holdPublisherLock } from './publisherLock.ts'
import { publishOutbox } from './publishOutbox.ts'
import { noteToldAgain, putBackOwnLog } from './putBackLog.ts'
import { type SupplyProgress, supplyAudio } from './supplyAudio.ts'
import type { PassInHand } from './takeInNews.ts'
import { tellAgain } from './tellAgain.ts'

/** A pass that tells the other devices of this Mac's library. */
interface TellingPass extends PassInHand {
  takes: readonly BackfillTake[]
  /** Why steps failed, for the user to see. */
  failures: string[]
}

/** What can't be told now stays owed, and never keeps a pass from bringing what the others tell. */
async function attempt<Result>(
  { failures }: TellingPass,
  warning: string,
  step: () => Result | Promise<Result>,
) {
  try {
    return await step()
  } catch (error) {
    const message = errorMessage(error)
    logger.warn(warning, { message })
    failures.push(message)
    return null
  }
}

/** The phone keeps masters of its own of these. One that isn't encoded yet has to wait. */
const supplyNewRecordings = ({ root, deviceId, takes, progress, withIndex }: TellingPass) => {
  const recordings = takes.filter((take) => isNewRecording(take) && take.audioPath?.endsWith('.m4a'))
  const unbounded = { fileLimit: Number.POSITIVE_INFINITY, byteLimit: Number.POSITIVE_INFINITY }
  if (!recordings.length) return null
  const options = { ...unbounded, evictable: false, onProgress: progress.goesOn }
  return withIndex((index) => supplyAudio({ root, deviceId, index, takes: recordings, ...options }))
}

async function tellOwnChanges({ root, deviceId, clock, takes, withIndex }: TellingPass) {
  const announced = withIndex(listAnnouncedSourceIds)
  const capture = await gatherCapture(
    takes.filter((take) => isFromThisMac(take) && !announced.has(take.sourceId)),
  )
  const unlock = await holdPublisherLock(deviceId)
  if (!unlock) throw new Error('Another process is publishing for this Mac.')
  try {
    return withIndex((index) => {
      const log = putBackOwnLog(root, deviceId)
      if (log) {
        tellAgain(index, deviceId, log, clock)
        noteToldAgain()
      }
      backfillOutbox(index, takes, { deviceId, capture })
      backfillTranscripts(index)
      return publishOutbox({ root, deviceId, index, clock })
    })
  } finally {
    unlock()
  }
}

const takeInRequests = ({ root, deviceId, takes, withIndex }: TellingPass) => {
  const ids = new Set(takes.map(({ sourceId }) => sourceId))
  return withIndex((index) =>
    ingestProcessingRequests({ root, selfDeviceId: deviceId, index, knows: (id) => ids.has(id) }),
  )
}

/**
 * Puts this Mac's news into the container, before that is read: then it holds them as well. The sound goes ahead of the ops
 * that tell of it.
 */
export async function tellNews(pass: TellingPass) {
  const supply = await attempt(pass, 'sync.new_recording_supply_failed', () => supplyNewRecordings(pass))
  const publishing = await attempt(pass, 'sync.publish_failed', () => tellOwnChanges(pass))
  await attempt(pass, 'sync.request_ingest_failed', () => takeInRequests(pass))
  return { opsPublished: publishing?.published ?? 0, audioSupplied: supply?.supplied ?? 0 }
}

/** A few recordings in each pass, those first that another device asks for. */
export const supplyProcessed = (pass: TellingPass, onProgress: (progress: SupplyProgress) => void) =>
  attempt(pass, 'sync.audio_supply_pass_failed', () => {
    const { root, deviceId, takes, withIndex } = pass
    return withIndex((index) => {
      const processed = listProcessedSourceIds(index)
      return supplyAudio({
        root,
        deviceId,
        index,
        takes: takes.filter((take) => processed.has(take.sourceId) && !isNewRecording(take)),
        priorityIds: listRequestedSourceIdsForSupply(index),
        onProgress,
      })
    })
  })
