import { isVisibleMerged, type MergedRecording } from '../container/mergedRecording.ts'
import { audioFinder } from '../container/place.ts'
import type { ReadableIndex } from '../database/access.ts'
import { listAnnouncedSourceIds } from '../database/outbox.ts'

/**
 * Of the recordings that are shown: whose sound this Mac has, and for whose it waits. What it told of itself it has, though
 * the folder gets the sound only once the recording has been worked on.
 */
export function tallyAudio(index: ReadableIndex, root: string, records: readonly MergedRecording[]) {
  const own = listAnnouncedSourceIds(index)
  const findAudio = audioFinder(root)
  const visible = records.filter(isVisibleMerged)
  const found = visible.filter(
    ({ createdByDeviceId, sourceId }) => own.has(sourceId) || findAudio(createdByDeviceId, sourceId),
  )
  return { found: found.length, missing: visible.length - found.length }
}
