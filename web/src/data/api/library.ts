import type { ApiRecording, PeaksResponse, RecordingListResponse } from '#shared/apiRecording.ts'
import type { LifecycleState } from '#shared/syncOp.ts'
import type { UiRecording } from '../types.ts'
import { accept, acceptDone, readDirectly, recordingPath, request } from './requests.ts'

/** There is nothing on this Mac that the server could read. */
class NoSourcesError extends Error {}

let last: { text: string; tag: string | null; list: RecordingListResponse } | undefined

/**
 * The whole library as the server has it. While that stays the same it's the very same object: to read thousands of
 * recordings again takes so long that the user would feel it while typing.
 */
export async function fetchRecordings(limit = 5000): Promise<RecordingListResponse> {
  const known = last
  const reply = await request(`recordings?limit=${limit}`, { knownTag: known?.tag })
  if (reply.status === 304 && known) return known.list
  // Through a blob the megabytes of a large library come in half the time that text() takes.
  const text = await (await reply.blob()).text()
  if (reply.status === 503) throw new NoSourcesError(text)
  if (!reply.ok) throw new Error(text || `Failed to load recordings (${reply.status})`)
  const list = known?.text === text ? known.list : JSON.parse(text)
  last = { text, tag: reply.headers.get('ETag'), list }
  return list
}

const NO_RECORDINGS: RecordingListResponse = {
  source: '',
  total: 0,
  withAudio: 0,
  totalAudioBytes: 0,
  totalAudioBytesLabel: '0 B',
  analyzedCount: 0,
  titledCount: 0,
  recordings: [],
}

/** The whole library. On a Mac that never had Voice Memos it's empty, and no failure: its user can still record. */
export async function fetchRecordingsIfAny() {
  try {
    return await fetchRecordings()
  } catch (error) {
    if (error instanceof NoSourcesError) return NO_RECORDINGS
    throw error
  }
}

export const fetchRecording = async (id: string) =>
  accept<ApiRecording>(await request(`recordings/${encodeURIComponent(id)}`), {
    failed: 'Failed to load the recording',
  })

export type RecordingFile = Pick<UiRecording, 'id' | 'fileSizeBytes' | 'durationSeconds'>

/**
 * Where a recording's sound is asked for. A recording that was trimmed in Voice Memos has another address from then on:
 * by the old one the browser would still have what was cut away.
 */
export function recordingAudioPath({ id, fileSizeBytes, durationSeconds }: RecordingFile) {
  const file = { fileSizeBytes: String(fileSizeBytes), durationSeconds: String(durationSeconds) }
  return `${recordingPath(id, 'audio')}?${new URLSearchParams(file)}`
}

/** For a media element. */
export const recordingAudioUrl = (file: RecordingFile) => `/api/${recordingAudioPath(file)}`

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
