import type { UiRecording } from './types.ts'

/**
 * A recording that's made on a words-only track takes its place. What the user has in hand there, the open panel with its
 * edits, goes on with the recording: it keeps the track's key.
 */
export const trackKey = ({ id, madeOn }: Pick<UiRecording, 'id' | 'madeOn'>) => madeOn ?? id

/** The recording of this id, or the one that has taken its place. */
export const recordingNowOf = (recordings: readonly UiRecording[], id: string | null) =>
  recordings.find((recording) => recording.id === id) ??
  recordings.find((recording) => trackKey(recording) === id)
