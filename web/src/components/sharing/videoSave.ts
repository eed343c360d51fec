/*
 * Saves a track as a video or as sound alone, one at a time, and keeps how it goes in one
 * module-wide state that components read through a hook. Both starters do nothing while a save is
 * being made; otherwise they hand `follow` a function that sends the request. `follow` then polls
 * the server's job until it's done or failed, and writes each step to the state.
 */
import { useSyncExternalStore } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import { MAX_VIDEO_SECONDS, type VideoJob, videoTooLongMessage } from '#shared/videoJob.ts'
import { accept, readIfJson, request } from '../../data/api/requests.ts'
import { sleep } from '../../lib/sleep.ts'
import { watched } from '../../lib/watched.ts'
import { recordingEffects } from '../player/recordingEffects.ts'
import { partOf, type ShareTarget, secondsOf } from './shareTarget.ts'
import { type SoundToSend, sendSound, soundToSend } from './soundToSend.ts'

type Kind = 'video' | 'audio'

/** The one file that is made for the Downloads folder, a video or sound alone. */
export type VideoSaveState =
  | { state: 'idle' }
  | { state: 'making'; kind: Kind; title: string; progress: number }
  | { state: 'saved'; kind: Kind; filename: string }
  | { state: 'failed'; kind: Kind; error: string }

const POLL_MS = 400

const save = watched<VideoSaveState>({ state: 'idle' })

export const videoSaveState = save.get
export const isSaving = () => save.get().state === 'making'
export const useVideoSave = () => useSyncExternalStore(save.subscribe, save.get)

/**
 * A save that is being made can't be dismissed: its state is also the lock that keeps a second one
 * from starting.
 */
export function dismissVideoSave() {
  if (!isSaving()) save.set({ state: 'idle' })
}

async function jobStatus(id: string, what: string) {
  const reply = await request(`video/status?${new URLSearchParams({ id })}`)
  return accept<VideoJob>(reply, { failed: `Lost track of ${what}.`, read: readIfJson })
}

/** Starts the job and tells how it goes until it's over. */
async function follow(kind: Kind, { title, isClip }: ShareTarget, start: () => Promise<Response>) {
  const what = `the ${kind}`
  const making = {
    state: 'making',
    kind,
    title: `${title.trim() || 'Untitled'}${isClip ? ' (part)' : ''}`,
    progress: 0,
  } as const
  // Set before the first await, so that a second call finds the lock taken while the sound is
  // still being rendered.
  save.set(making)
  try {
    const { jobId } = await accept<{ jobId: string }>(await start(), {
      failed: `Couldn't start ${what}.`,
      read: readIfJson,
      // Without a job id there would be nothing to poll.
      isWhole: (answer) => Boolean(answer.jobId),
    })
    for (;;) {
      await sleep(POLL_MS)
      const job = await jobStatus(jobId, what)
      if (job.state === 'done') return save.set({ state: 'saved', kind, filename: job.filename || what })
      if (job.state === 'failed') throw new Error(job.error || `Couldn't save ${what}.`)
      save.set({ ...making, progress: job.progress })
    }
  } catch (error) {
    // Whatever fails ends here, from rendering the sound to a single status request. The state
    // leaves 'making', which lets the next save start.
    save.set({ state: 'failed', kind, error: errorMessage(error) })
  }
}

const soundToSave = (target: ShareTarget) => soundToSend(target, { failed: "Couldn't read the audio." })

/**
 * A clip rendered here with its effects comes with `cut` null, so it's marked with part=1. One
 * that the server cuts itself has its cut in the query instead.
 */
function upload(path: string, target: ShareTarget, sound: SoundToSend, options: Record<string, string> = {}) {
  // The server sees a whole file, which is only a part of the track.
  const isPart = target.isClip && !sound.cut
  return sendSound(path, target, sound, { ...options, ...(isPart && { part: '1' }) })
}

export async function startVideoSave(target: ShareTarget, { revealInFinder = true } = {}) {
  if (isSaving()) return
  const seconds = secondsOf(target)
  if (seconds > MAX_VIDEO_SECONDS) {
    save.set({ state: 'failed', kind: 'video', error: videoTooLongMessage(seconds) })
    return
  }
  // The sound is made inside the callback, so that its errors end up in the state too.
  await follow('video', target, async () =>
    upload('video', target, await soundToSave(target), revealInFinder ? {} : { reveal: '0' }),
  )
}

/** A track that is heard as it was made, or whose effects can't be rendered, is saved as the very file it is. */
async function sendAudio(target: ShareTarget) {
  const { recordingId } = target
  await recordingEffects.load()
  if (partOf(target) || recordingEffects.areHeard(recordingId)) {
    const sound = await soundToSave(target)
    // Still the whole file where the effects couldn't be rendered: the fetched bytes are dropped
    // and the server is asked by id below. A trimmed track comes with a cut or rendered, so it's
    // uploaded here.
    if (!sound.isWholeFile) return upload('audio-save', target, sound)
  }
  return request(`audio-save?${new URLSearchParams({ original: '1', recordingId })}`, { method: 'POST' })
}

export async function startAudioSave(target: ShareTarget) {
  if (!isSaving()) await follow('audio', target, () => sendAudio(target))
}
