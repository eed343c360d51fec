/*
 * Checks how choosing recordings and stepping through the list change the library state. Each case
 * sends one action and compares what changedBy reports, so a field that isn't expected to change
 * makes the test fail when it does. Where nothing should change, the expected value is null.
 */
import { expect, test } from 'vitest'
import { changedBy, library } from '../../testing/library.ts'
import { recording, take } from '../../testing/recordings.ts'
import type { LibraryState } from '../libraryState.ts'

/**
 * The take belongs to the state but not to the visibleIds used below, so stepping from it has to
 * go by way of A's row. B's trimmed start is there for the playback test.
 */
const listed = [recording('A'), recording('B', { trimStartSeconds: 12 }), recording('C'), take(2, 'A')]

test.each<[string, Partial<LibraryState>, readonly string[]]>([
  ['takes the open recording along as the first', { activeRecordingId: 'C' }, ['C', 'A']],
  ['of the open recording chooses it alone', { activeRecordingId: 'A' }, ['A']],
  ['joins those already chosen', { activeRecordingId: 'C', selectedIds: ['B'] }, ['B', 'A']],
  ['again takes it out', { activeRecordingId: 'C', selectedIds: ['B', 'A'] }, ['B']],
])('choosing a recording %s', (_, state, selectedIds) => {
  expect(changedBy(library(listed, state), { type: 'TOGGLE_CHECKBOX', id: 'A' })).toEqual({ selectedIds })
})

test.each<[string, string | null, 1 | -1, string | undefined, string | null]>([
  ['down opens the next row', 'A', 1, undefined, 'B'],
  ['up from the first row stays', 'A', -1, undefined, null],
  ['down from the last row stays', 'C', 1, undefined, null],
  ['an open take moves from its original’s row', 'take:A2', 1, undefined, 'B'],
  ['the row the screen shows as open counts while none is chosen', null, 1, 'B', 'C'],
  ['from no row down opens the first', null, 1, undefined, 'A'],
  ['from no row up opens the last', null, -1, undefined, 'C'],
])('%s', (_, activeRecordingId, direction, fromId, opened) => {
  // A case without a fromId leaves the key out altogether instead of passing undefined.
  const action = {
    type: 'SELECT_RELATIVE',
    visibleIds: ['A', 'B', 'C'],
    direction,
    ...(fromId && { fromId }),
  } as const
  expect(changedBy(library(listed, { activeRecordingId }), action)).toEqual(
    opened && { activeRecordingId: opened },
  )
})

test('what plays moves along with the open row, from the new one’s trimmed start', () => {
  const playback = { recordingId: 'A', playing: true, positionSeconds: 20, speed: 1.5 }
  const down = { type: 'SELECT_RELATIVE', visibleIds: ['A', 'B'], direction: 1 } as const
  // The position goes from 20 to the 12 seconds where B's trimmed part begins, while the speed of
  // 1.5 is kept.
  expect(changedBy(library(listed, { activeRecordingId: 'A', playback }), down)).toEqual({
    activeRecordingId: 'B',
    playback: { recordingId: 'B', playing: true, positionSeconds: 12, speed: 1.5 },
  })
  // Now C plays, which isn't the row being left, so playback must not be among the changes.
  const elsewhere = { ...playback, recordingId: 'C' }
  expect(changedBy(library(listed, { activeRecordingId: 'A', playback: elsewhere }), down)).toEqual({
    activeRecordingId: 'B',
  })
})
