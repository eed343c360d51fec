import {
  effectiveDurationSeconds,
  hasActiveTrim,
  resolveTrimWindow,
  type TrimWindow,
} from '#shared/trimWindow.ts'
import { recordingAudioPath } from '../../data/api/library.ts'
import type { UiRecording } from '../../data/types.ts'
import { playbackLength } from '../player/heldAudio.ts'

/** A track that is handed on, as it's heard: without what its trim leaves out. Or a clip that is framed on it. */
export interface ShareTarget {
  recordingId: string
  title: string
  /** Of the recording's own file. */
  audioPath: string
  /** Of the whole file; 0 where nobody knows it. */
  durationSeconds: number
  /** Where the part begins and ends; null for the file's own edge. */
  startSeconds: number | null
  endSeconds: number | null
  isClip: boolean
}

/** Null for a track without sound. */
export function shareTargetOf(recording: UiRecording, clip: TrimWindow | null = null): ShareTarget | null {
  if (recording.audioMissing) return null
  return {
    recordingId: recording.id,
    title: recording.title,
    audioPath: recordingAudioPath(recording),
    durationSeconds: playbackLength(recording),
    startSeconds: clip ? clip.startSeconds : recording.trimStartSeconds,
    endSeconds: clip ? clip.endSeconds : recording.trimEndSeconds,
    isClip: clip !== null,
  }
}

/** Longer than any recording. */
const A_DAY_SECONDS = 24 * 3600

/** What may leave the app of a file; null for all of it. */
export const partOf = ({ startSeconds, endSeconds, durationSeconds }: ShareTarget) =>
  hasActiveTrim(startSeconds, endSeconds)
    ? resolveTrimWindow(durationSeconds || A_DAY_SECONDS, startSeconds, endSeconds)
    : null

export const secondsOf = ({ durationSeconds, startSeconds, endSeconds }: ShareTarget) =>
  effectiveDurationSeconds(durationSeconds, startSeconds, endSeconds)
