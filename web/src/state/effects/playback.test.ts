/*
 * Checks what each playback action does to the loaded recording, its position and the open panel.
 * A table runs one action per row against a library of two recordings with B open, and a last test
 * covers a recording that is no longer listed.
 */
import { expect, test } from 'vitest'
import { changedBy, library } from '../../testing/library.ts'
import { recording } from '../../testing/recordings.ts'
import type { LibraryAction, PlaybackState } from '../libraryState.ts'

/**
 * A plays from 12 to 200 seconds of its 300, B untrimmed from 0 to 60, so a clamped position tells
 * which limits were used.
 */
const listed = [
  recording('A', { durationSeconds: 300, trimStartSeconds: 12, trimEndSeconds: 200 }),
  recording('B', { durationSeconds: 60 }),
]
const still = { recordingId: null, playing: false, positionSeconds: 0, speed: 1 }
const playingA = { recordingId: 'A', playing: true, positionSeconds: 50, speed: 2 }
const pausedA = { ...playingA, playing: false }

// Columns are the case, playback before, the action, the playback fields that change and what is
// open afterwards. Jumping back 60 from 50 in A gives -10, which is raised to 12. Jumping 5 in B
// ignores A's 50 and gives 5. A TICK of 250 passes the trimmed end unclamped.
test.each<[string, PlaybackState, LibraryAction, Partial<PlaybackState>, string | null]>([
  [
    'starts at its trimmed start',
    still,
    { type: 'PLAY_TOGGLE', id: 'A' },
    { recordingId: 'A', playing: true, positionSeconds: 12 },
    'A',
  ],
  ['pauses where it is', playingA, { type: 'PLAY_TOGGLE', id: 'A' }, { playing: false }, 'B'],
  ['plays on where it was', pausedA, { type: 'PLAY_TOGGLE', id: 'A' }, { playing: true }, 'A'],
  [
    'changes over to another',
    playingA,
    { type: 'PLAY_TOGGLE', id: 'B' },
    { recordingId: 'B', positionSeconds: 0 },
    'B',
  ],
  [
    'plays what is open when nothing is loaded',
    still,
    { type: 'PLAY' },
    { recordingId: 'B', playing: true },
    'B',
  ],
  ['plays on what is loaded', pausedA, { type: 'PLAY' }, { playing: true }, 'B'],
  [
    'goes no further than the trimmed end',
    playingA,
    { type: 'SEEK', positionSeconds: 500 },
    { positionSeconds: 200 },
    'B',
  ],
  [
    'takes a time that is none for the start',
    playingA,
    { type: 'SEEK', positionSeconds: Number.NaN },
    { positionSeconds: 12 },
    'B',
  ],
  [
    'jumps back no further than the trimmed start',
    playingA,
    { type: 'JUMP', deltaSeconds: -60 },
    { positionSeconds: 12 },
    'B',
  ],
  [
    'a move elsewhere opens that one, paused',
    playingA,
    { type: 'SEEK_FOR', id: 'B', positionSeconds: 9 },
    { recordingId: 'B', playing: false, positionSeconds: 9 },
    'B',
  ],
  [
    'a move within what plays lets it play',
    playingA,
    { type: 'JUMP_FOR', id: 'A', deltaSeconds: 5 },
    { positionSeconds: 55 },
    'A',
  ],
  [
    'a jump elsewhere counts from its start',
    playingA,
    { type: 'JUMP_FOR', id: 'B', deltaSeconds: 5 },
    { recordingId: 'B', playing: false, positionSeconds: 5 },
    'B',
  ],
  [
    'the player’s own report is taken as it is',
    playingA,
    { type: 'TICK', positionSeconds: 250 },
    { positionSeconds: 250 },
    'B',
  ],
])('%s', (_, playback, action, changes, openAfterwards) => {
  // B is open beforehand, so activeRecordingId is expected among the changes just where the last
  // column names another.
  expect(changedBy(library(listed, { activeRecordingId: 'B', playback }), action)).toEqual({
    playback: { ...playback, ...changes },
    ...(openAfterwards !== 'B' && { activeRecordingId: openAfterwards }),
  })
})

// Without a recording there is no duration, the window shrinks to nothing, and the 5 asked for
// becomes 0.
test('a recording that is gone has no length to move in', () => {
  const state = library([], { playback: playingA })
  expect(changedBy(state, { type: 'SEEK', positionSeconds: 5 })).toEqual({
    playback: { ...playingA, positionSeconds: 0 },
  })
})
