import { safeFileStem } from '#shared/fileStem.ts'
import { SHARE_BODY_MAX_BYTES } from '#shared/shareBody.ts'
import type { TrimWindow } from '#shared/trimWindow.ts'
import { request } from '../../data/api/requests.ts'
import { recordingEffects } from '../player/recordingEffects.ts'
import { decodeTarget, fetchRecordingAudio, renderWithEffects } from './offlineRender.ts'
import { partOf, type ShareTarget } from './shareTarget.ts'
import { encodeWav, wavBytes } from './wav.ts'

/** What the window sends to the server of a track that is handed on. */
export interface SoundToSend {
  body: Blob
  filename: string
  /** Set where the body is empty: the server cuts this part out of the recording's file itself. */
  cut: TrimWindow | null
}

const EXTENSIONS: Record<string, string> = { 'audio/wav': 'wav', 'audio/mpeg': 'mp3' }

function sound({ title }: ShareTarget, body: Blob, cut: TrimWindow | null = null): SoundToSend {
  return { body, filename: `${safeFileStem(title)}.${EXTENSIONS[body.type] ?? 'm4a'}`, cut }
}

/** The recording's own sound: only that of a track without a trim is ever sent as the whole file. */
export async function ownSound(target: ShareTarget, failed?: string) {
  const part = partOf(target)
  return part
    ? sound(target, new Blob([], { type: 'audio/mp4' }), part)
    : sound(target, await fetchRecordingAudio(target.recordingId, failed))
}

/** What the user hears: the track or its clip, with its effects. */
export async function soundWithEffects(target: ShareTarget) {
  const heard = await decodeTarget(target)
  await recordingEffects.load()
  if (recordingEffects.has(target.recordingId)) {
    const settings = recordingEffects.get(target.recordingId)
    return sound(target, await encodeWav(await renderWithEffects(heard, settings)))
  }
  return wavBytes(heard) > SHARE_BODY_MAX_BYTES ? ownSound(target) : sound(target, await encodeWav(heard))
}

/** For when the effects couldn't be rendered. What the trim leaves out stays out. */
export async function soundWithoutEffects(target: ShareTarget, failed?: string) {
  if (partOf(target) && !target.isClip) {
    try {
      const heard = await decodeTarget(target)
      if (wavBytes(heard) <= SHARE_BODY_MAX_BYTES) return sound(target, await encodeWav(heard))
    } catch {
      // The server can still cut it.
    }
  }
  return ownSound(target, failed)
}

/** As it's heard, or as close to that as can be had. */
export const soundToSend = (target: ShareTarget, failed?: string) =>
  soundWithEffects(target).catch(() => soundWithoutEffects(target, failed))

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
