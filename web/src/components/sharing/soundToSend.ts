import { safeFileStem } from '#shared/fileStem.ts'
import { SHARE_BODY_MAX_BYTES } from '#shared/shareBody.ts'
import type { TrimWindow } from '#shared/trimWindow.ts'
import { request } from '../../data/api/requests.ts'
import { recordingEffects } from '../player/recordingEffects.ts'
import { decodeTarget, fetchRecordingAudio, renderWithEffects, SAMPLE_RATE } from './offlineRender.ts'
import { partOf, type ShareTarget, secondsOf } from './shareTarget.ts'
import { encodeWav, wavBytes } from './wav.ts'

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

/** Decodes what is sent as a WAV. What can't fit, with one channel of 16 bits already, isn't even tried. */
async function decodeFitting(target: ShareTarget) {
  if (secondsOf(target) * SAMPLE_RATE * 2 > SHARE_BODY_MAX_BYTES) throw new TooLongError()
  const heard = await decodeTarget(target)
  if (wavBytes(heard) > SHARE_BODY_MAX_BYTES) throw new TooLongError()
  return heard
}

async function soundWithEffects(target: ShareTarget) {
  const settings = recordingEffects.get(target.recordingId)
  const heard = await decodeFitting(target)
  return sound(target, await encodeWav(await renderWithEffects(heard, settings), heard.file))
}

async function soundWithoutEffects(target: ShareTarget, failed?: string) {
  if (partOf(target) && !target.isClip) {
    try {
      const heard = await decodeFitting(target)
      return sound(target, await encodeWav([heard], heard.file))
    } catch {
      // The server can still cut it, though it then calls it a part.
    }
  }
  return ownSound(target, failed)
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
  if (recordingEffects.has(target.recordingId)) {
    try {
      return await soundWithEffects(target)
    } catch (error) {
      if (error instanceof TooLongError) throw error
      onEffectsLost?.(error)
    }
  }
  return soundWithoutEffects(target, failed)
}

export function sendSound(
  path: string,
  { recordingId }: ShareTarget,
  { body, filename, cut }: SoundToSend,
  options: Record<string, string> = {},
) {
  const query = new URLSearchParams({ filename, recordingId, ...options })
  for (const [name, seconds] of Object.entries(cut ?? {})) query.set(name, String(seconds))
  return request(`${path}?${query}`, { method: 'POST', body })
}
