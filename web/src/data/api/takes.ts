import type { SavedTake, TakeRefusal } from '#shared/takes.ts'
import type { TranscriptSegment } from '#shared/transcript.ts'
import { throwIfNewerWords } from './edits.ts'
import { accept, RefusedError, readIfJson, recordingPath, request } from './requests.ts'

export interface TakeFormat {
  /** Per channel. */
  sampleRate: number
  channels: number
  /** As the system calls it. */
  inputName: string | null
}

interface BegunTake {
  id: string
  recordedAt: string
}

async function begin<Begun extends BegunTake>(path: string, format: object, failed: string) {
  const reply = await request(path, { method: 'POST', body: format })
  return accept<Begun>(reply, { failed, read: readIfJson, isWhole: ({ id }) => Boolean(id) })
}

export const beginTake = (recordingId: string, format: TakeFormat) =>
  begin<BegunTake & { takeNumber: number }>(
    recordingPath(recordingId, 'takes'),
    format,
    "Couldn't start the take.",
  )

/** `fromNote` is the words-only track that it's made on. */
export const beginNewRecording = (format: TakeFormat, fromNote: string | null) =>
  begin<BegunTake & { title: string | null }>(
    'new-recording',
    fromNote === null ? format : { ...format, fromNote },
    "Couldn't start recording.",
  )

const takePath = (id: string, about: string) => `takes/${encodeURIComponent(id)}/${about}`

/** `written` is how many bytes of samples the server holds. */
export type TakeUploadAnswer =
  | { kind: 'ok' | 'offset'; written: number }
  /** The take is no longer open. */
  | { kind: 'gone' }
  | { kind: 'refused'; code: TakeRefusal }

const isRefusal = (code: unknown): code is TakeRefusal => code === 'disk_full' || code === 'take_full'

/** Sends the samples that start at a byte offset. Fails where it may go better the next time. */
export async function sendTakeAudio(
  id: string,
  offset: number,
  samples: Uint8Array<ArrayBuffer>,
): Promise<TakeUploadAnswer> {
  const reply = await request(`${takePath(id, 'audio')}?offset=${offset}`, { method: 'POST', body: samples })
  if (reply.status === 404) return { kind: 'gone' }
  const answer = ((await readIfJson(reply)) ?? {}) as { written?: unknown; error?: string; code?: unknown }
  const { written, error, code } = answer
  if (typeof written === 'number' && (reply.ok || reply.status === 409)) {
    return { kind: reply.ok ? 'ok' : 'offset', written }
  }
  if (isRefusal(code)) return { kind: 'refused', code }
  throw new RefusedError(error || `Couldn't save part of the take (${reply.status}).`, null, reply.status)
}

/** Null when the take wasn't open any more, or held nothing. */
export async function finishRecording(id: string) {
  const reply = await request(takePath(id, 'finish'), { method: 'POST' })
  const { saved } = await accept<{ saved: SavedTake | null }>(reply, {
    failed: "Couldn't save the take.",
    read: readIfJson,
    isWhole: (answer) => answer.saved !== undefined,
  })
  return saved
}

/** The browser sends it though the page is gone. */
export const finishTakeOnUnload = (id: string) => navigator.sendBeacon(`/api/${takePath(id, 'finish')}`)

/** A track of typed words alone. Under one id there's never more than one, however often it's asked for. */
export async function createWordsOnlyTrack(id: string, segments: readonly TranscriptSegment[]) {
  const reply = await request('new-note', { method: 'POST', body: { id, segments } })
  await throwIfNewerWords(reply)
  await accept<{ id: string }>(reply, {
    failed: "Couldn't save the text.",
    read: readIfJson,
    isWhole: (answer) => answer.id === id,
  })
}
