/*
 * Checks which library actions a click, a swipe or a button turns into, and in what order. The
 * functions only return lists of actions and dispatch nothing, so comparing lists is enough. The
 * cases share one id, 'A', and the action constants below.
 */
import { expect, test } from 'vitest'
import { createInitialState, type LibraryAction } from '../../state/libraryState.ts'
import { recording } from '../../testing/recordings.ts'
import { decideActions, rowClickActions, swipeActions } from './panel.ts'

const SELECT: LibraryAction = { type: 'SELECT_RECORDING', id: 'A' }
const PLAY: LibraryAction = { type: 'PLAY_TOGGLE', id: 'A' }
const REVIEWED: LibraryAction = { type: 'MARK_REVIEWED', id: 'A', reviewed: true }

const { playback: silence } = createInitialState()
const NO_KEYS = { metaKey: false, ctrlKey: false }

interface Circumstances {
  autoPlay?: boolean
  playing?: boolean
  audioMissing?: boolean
}

// Each row has the circumstances, the keys held and the actions expected. Command is asked before
// auto-play, so that row neither opens nor plays.
test.each<[string, Circumstances, Partial<typeof NO_KEYS>, LibraryAction[]]>([
  ['opens the track', {}, {}, [SELECT]],
  ['plays it too where that is wished', { autoPlay: true }, {}, [SELECT, PLAY]],
  ['pauses what plays', { autoPlay: true, playing: true }, {}, [PLAY]],
  ['only opens what has no sound', { autoPlay: true, audioMissing: true }, {}, [SELECT]],
  [
    'with Command chooses the row',
    { autoPlay: true },
    { metaKey: true },
    [{ type: 'TOGGLE_CHECKBOX', id: 'A' }],
  ],
  ['with Control leaves it to the menu', {}, { ctrlKey: true }, []],
])('a click %s', (_what, { autoPlay = false, playing = false, audioMissing = false }, keys, actions) => {
  // Pausing needs both the playing flag and the clicked track's id; with another id the click
  // would open and play.
  const playback = playing ? { ...silence, playing, recordingId: 'A' } : silence
  const clicked = recording('A', { audioMissing })
  expect(rowClickActions(clicked, playback, { ...NO_KEYS, ...keys }, { autoPlay })).toEqual(actions)
})

test('a swipe to the right keeps, and takes that back without a word on having heard it', () => {
  expect(swipeActions(recording('A'), 'right')).toEqual([
    { type: 'SET_TRIAGE', id: 'A', triage: 'keepers' },
    REVIEWED,
  ])
  // The tag already there turns the swipe round, and a move to the backlog brings no MARK_REVIEWED
  // along.
  expect(swipeActions(recording('A', { tags: ['keepers'] }), 'right')).toEqual([
    { type: 'SET_TRIAGE', id: 'A', triage: 'backlog' },
  ])
})

// The const assertion keeps statuses and decisions as literals; as plain strings they wouldn't fit
// the parameters of decideActions.
test.each([
  ['Hold on a kept track', 'keep', 'maybe', [{ type: 'SET_TRIAGE', id: 'A', triage: 'hold' }, REVIEWED]],
  ['Hold on a held one', 'maybe', 'maybe', [{ type: 'SET_TRIAGE', id: 'A', triage: 'backlog' }]],
  ['Archive', 'keep', 'trash', [{ type: 'REQUEST_TRASH', ids: ['A'], anchor: { x: 1, bottom: 2 } }]],
  ['Archive on an archived one', 'trash', 'trash', [{ type: 'RESTORE', ids: ['A'] }]],
] as const)('%s', (_what, status, decision, actions) => {
  expect(decideActions({ id: 'A', status }, decision, { x: 1, bottom: 2 })).toEqual(actions)
})
