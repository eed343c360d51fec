import { safeFileStem } from '#shared/fileStem.ts'
import { SHARE_BODY_MAX_BYTES, SHARE_SAMPLE_RATE } from '#shared/shareBody.ts'
import type { TrimWindow } from '#shared/trimWindow.ts'
import { request, withStatus } from '../../data/api/requests.ts'
import { recordingEffects } from '../player/recordingEffects.ts'
import { renderWithEffects, type Sound, soundOf } from './offlineRender.ts'
import { partOf, type ShareTarget, secondsOf } from './shareTarget.ts'
import { encodeWav, SAMPLE_BYTES, samplesOf, WAV_HEADER_BYTES } from './wav.ts'

/** What the window sends to the server of a track that is handed on. */
export interface SoundToSend {
  body: Blob
  filename: string
  /** Set where the body is empty: the server cuts this part out of the recording's file itself. */
  cut: TrimWindow | null
  /** The recording's own file, all of it. */
  isWholeFile?: boolean
}

const EXTENSIONS: Record<string, string> = { 'audio/wav': 'wav', 'audio/mpeg': 'mp3' }

function sound({ title }: ShareTarget, body: Blob, cut: TrimWindow | null = null): SoundToSend {
  return { body, filename: `${safeFileStem(title)}.${EXTENSIONS[body.type] ?? 'm4a'}`, cut }
}

/** The recording's audio as the server sends it to a player. */
async function fetchRecordingAudio({ audioPath }: ShareTarget, failed = 'Failed to fetch audio') {
  const reply = await request(audioPath)
  if (!reply.ok) throw new Error(withStatus(failed, reply))
  return reply.blob()
}

/** The recording's own sound. Only of a track without a trim the whole file is ever sent. */
export async function ownSound(target: ShareTarget, failed?: string) {
  const part = partOf(target)
  return part
    ? sound(target, new Blob([], { type: 'audio/mp4' }), part)
    : { ...sound(target, await fetchRecordingAudio(target, failed)), isWholeFile: true }
}

/** Nobody is sent a track without its effects because it's long. */
class TooLongError extends Error {
  constructor() {
    super(
      'With its effects this is too long to be sent. Frame a part of it on the waveform, or switch its effects off.',
    )
    this.name = 'TooLongError'
  }
}

const ROOM_BYTES = SHARE_BODY_MAX_BYTES - WAV_HEADER_BYTES

/** Refuses a sound that can't fit before it's read. Where its channels decide that, one second is read to count them. */
async function refuseTooLong(target: ShareTarget, { first, read }: Sound) {
  const channelBytes = secondsOf(target) * SHARE_SAMPLE_RATE * SAMPLE_BYTES
  if (channelBytes > ROOM_BYTES) throw new TooLongError()
  if (2 * channelBytes <= ROOM_BYTES) return
  const { numberOfChannels } = await read(first, first + SHARE_SAMPLE_RATE)
  if (numberOfChannels * channelBytes > ROOM_BYTES) throw new TooLongError()
}

async function soundWithEffects(target: ShareTarget) {
  const settings = recordingEffects.get(target.recordingId)
  const heard = soundOf(target)
  await refuseTooLong(target, heard)
  let bytes = 0
  const samples = await renderWithEffects(heard, settings, async (piece) => {
    const made = await samplesOf(piece)
    bytes += made.bytes.size
    // Also where nobody knew how long it is.
    if (bytes > ROOM_BYTES) throw new TooLongError()
    return made
  })
  return sound(target, encodeWav(samples))
}

interface Sending {
  /** What is said where the recording's own file can't be read. */
  failed?: string
  /** The effects couldn't be rendered, so the sound goes without them. */
  onEffectsLost?: (error: unknown) => void
}

/** What the user hears: without what the trim leaves out, and with the track's effects. */
export async function soundToSend(target: ShareTarget, { failed, onEffectsLost }: Sending = {}) {
  await recordingEffects.load()
  if (recordingEffects.areHeard(target.recordingId)) {
    try {
      return await soundWithEffects(target)
    } catch (error) {
      if (error instanceof TooLongError) throw error
      onEffectsLost?.(error)
    }
  }
  return ownSound(target, failed)
}

export function sendSound(
  path: string,
  { recordingId, isClip }: ShareTarget,
  { body, filename, cut }: SoundToSend,
  options: Record<string, string> = {},
) {
  // A trimmed track is the whole of it to whoever gets it.
  const isTrim = cut !== null && !isClip
  const query = new URLSearchParams({ filename, recordingId, ...(isTrim && { trim: '1' }), ...options })
  for (const [name, seconds] of Object.entries(cut ?? {})) query.set(name, String(seconds))
  return request(`${path}?${query}`, { method: 'POST', body })
}
