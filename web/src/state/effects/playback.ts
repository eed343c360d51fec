/*
 * Works out the playback state: which recording is loaded, whether it plays, where and how fast.
 * Moves and starts pass through positionIn, which keeps them inside the trimmed part, and change
 * merges the result into the state. The loaded recording and the open one are separate: some
 * actions open what they play, others leave the panel alone.
 */
import { clampPositionToTrim, resolveTrimWindow } from '#shared/trimWindow.ts'
import type { Effects, LibraryState, PlaybackState } from '../libraryState.ts'
import { withChanges } from '../withChanges.ts'

/** The speed stays as the user set it. */
export const stopped = (playback: PlaybackState): PlaybackState => ({
  ...playback,
  recordingId: null,
  playing: false,
  positionSeconds: 0,
})

/** A position brought into the part of the recording that plays. */
function positionIn({ recordings }: LibraryState, recordingId: string | null, seconds: number) {
  // A missing recording gives undefined limits, for which the position comes out as 0.
  const recording = recordings.find(({ id }) => id === recordingId)
  return clampPositionToTrim(
    seconds,
    resolveTrimWindow(recording?.durationSeconds, recording?.trimStartSeconds, recording?.trimEndSeconds),
  )
}

/**
 * Asks for second 0, which is brought up to the trimmed start: 12 for a recording trimmed from 12.
 * Opening the recording is left to the caller.
 */
export const playingFromStart = (state: LibraryState, recordingId: string): PlaybackState => ({
  ...state.playback,
  recordingId,
  playing: true,
  positionSeconds: positionIn(state, recordingId, 0),
})

/**
 * Fields that aren't named keep their value, so the speed survives a change of recording.
 */
const change = (state: LibraryState, changes: Partial<PlaybackState>) =>
  withChanges(state, { playback: withChanges(state.playback, changes) })

const moveTo = (state: LibraryState, seconds: number) =>
  change(state, { positionSeconds: positionIn(state, state.playback.recordingId, seconds) })

/** Moves within any recording, which opens; one that wasn't loaded doesn't start to play. */
const moveToIn = (state: LibraryState, id: string, seconds: number) =>
  change(withChanges(state, { activeRecordingId: id }), {
    recordingId: id,
    playing: state.playback.playing && state.playback.recordingId === id,
    positionSeconds: positionIn(state, id, seconds),
  })

export const playback = {
  PLAY_TOGGLE(state, { id }) {
    const { recordingId, playing, positionSeconds } = state.playback
    const isLoaded = recordingId === id
    // Pausing returns before the lines that open the recording and its panel.
    if (isLoaded && playing) return change(state, { playing: false })
    // Going on clamps the old position again, since the trim may have changed during the pause.
    return change(withChanges(state, { activeRecordingId: id, detailPanelVisible: true }), {
      recordingId: id,
      playing: true,
      positionSeconds: positionIn(state, id, isLoaded ? positionSeconds : 0),
    })
  },

  // A loaded recording goes on even if another is open; the open one starts when nothing is
  // loaded.
  PLAY: (state) =>
    state.playback.recordingId === null && state.activeRecordingId !== null
      ? change(state, playingFromStart(state, state.activeRecordingId))
      : change(state, { playing: true }),

  PAUSE: (state) => change(state, { playing: false }),
  SEEK: (state, { positionSeconds }) => moveTo(state, positionSeconds),
  SEEK_FOR: (state, { id, positionSeconds }) => moveToIn(state, id, positionSeconds),
  JUMP: (state, { deltaSeconds }) => moveTo(state, state.playback.positionSeconds + deltaSeconds),
  JUMP_FOR(state, { id, deltaSeconds }) {
    const { recordingId, positionSeconds } = state.playback
    // The current position belongs to the loaded recording, so a jump in another counts from 0 and
    // is then clamped: 5 seconds into one trimmed from 12 lands on 12.
    return moveToIn(state, id, (recordingId === id ? positionSeconds : 0) + deltaSeconds)
  },
  SET_SPEED: (state, { speed }) => change(state, { speed }),
  // The player's report is stored unclamped, unlike a position the user asks for.
  TICK: (state, { positionSeconds }) => change(state, { positionSeconds }),
} satisfies Partial<Effects>
