import type { PeaksResponse, RecordingListResponse } from '#shared/apiRecording.ts'
import type { LifecycleState } from '#shared/syncOp.ts'
import { accept, acceptDone, readDirectly, recordingPath, request } from './requests.ts'

let last: { text: string; list: RecordingListResponse } | undefined

/**
 * The whole library. An answer that says the same as the one before gives the very same object: to read thousands of
 * recordings again takes so long that the user would feel it while typing.
 */
export async function fetchRecordings(limit = 5000): Promise<RecordingListResponse> {
  const reply = await request(`recordings?limit=${limit}`)
  // Through a blob the megabytes of a large library come in half the time that text() takes.
  const text = await (await reply.blob()).text()
  if (!reply.ok) throw new Error(text || `Failed to load recordings (${reply.status})`)
  if (last?.text !== text) last = { text, list: JSON.parse(text) }
  return last.list
}

/** For a media element. */
export const recordingAudioUrl = (id: string) => `/api/${recordingPath(id, 'audio')}`

export async function fetchRecordingPeaks(id: string): Promise<PeaksResponse> {
  const { peaks, rms, maxAmplitude, resolution, computedAt } = await accept<Partial<PeaksResponse>>(
    await request(recordingPath(id, 'peaks')),
    { failed: 'Failed to load peaks', read: readDirectly, isWhole: (answer) => Array.isArray(answer.peaks) },
  )
  return {
    id,
    peaks: peaks ?? [],
    rms: rms ?? [],
    maxAmplitude: maxAmplitude ?? 0,
    resolution: resolution ?? peaks?.length ?? 0,
    computedAt: computedAt ?? '',
  }
}

/** `trashed` is archived, `deleted` gone for good, `active` back in the list. */
export async function saveRecordingStates(ids: readonly string[], state: LifecycleState) {
  const reply = await request('recordings/state', { method: 'POST', body: { ids, state } })
  await acceptDone(reply, 'Set recording state failed')
}

/** The take's own file goes to the Trash of the Mac. */
export async function trashTakeFile(id: string) {
  const reply = await request(recordingPath(id, 'trash-file'), { method: 'POST' })
  await acceptDone(reply, 'Move to Trash failed')
}
