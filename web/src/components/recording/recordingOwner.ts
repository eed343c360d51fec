import type { RecorderState } from './takeRecorder.ts'

type Recording = Pick<RecorderState, 'kind' | 'phase' | 'parentId'>

/** Nobody else gets the microphone for that long: from the click until the recording is saved. */
export const takeHoldsMicrophone = (phase: RecorderState['phase']) =>
  phase === 'starting' || phase === 'recording' || phase === 'saving'

export const capturing = ({ kind, phase }: Recording) => kind !== null && takeHoldsMicrophone(phase)

export const newRecordingRunning = (recording: Recording) => recording.kind === 'new' && capturing(recording)

/**
 * Whether a record control stands for what is being recorded, and so shows its Stop. The blank track's (null) does so for
 * every new recording, also for one that is made on a words-only track.
 */
export const ownsRecording = (recordingId: string | null, { kind, parentId }: Recording) =>
  recordingId === null ? kind === 'new' : parentId === recordingId

/** Where a recording can be stopped: the blank track, or a track. */
export function recordingPillGoesTo({ kind, parentId }: Recording) {
  if (kind === 'new') return { newRecording: true } as const
  return parentId === null ? null : { track: parentId }
}

/** What the panel must show whatever is chosen, so that a Stop is always in view. */
export function panelWhileCapturing(recording: Recording, isDraftOpen: boolean) {
  const { kind, parentId } = recording
  if (!capturing(recording)) return null
  if (kind === 'new' && (isDraftOpen || parentId === null)) return { draft: true } as const
  return parentId === null ? null : { track: parentId }
}
