/*
 * Holds the rules for clicks on a row and for the menu of a track to tables of cases. The first
 * table compares whole lists of actions, so their order counts too. The second compares the labels
 * group by group, then once more as one flat list for another edition.
 */
import { expect, test } from 'vitest'
import type { Edition } from '#shared/edition.ts'
import { createInitialState, type LibraryAction } from '../../state/libraryState.ts'
import { recording, take } from '../../testing/recordings.ts'
import { rowClickActions, trackMenuItems } from './clicksAndMenus.ts'

const SELECT: LibraryAction = { type: 'SELECT_RECORDING', id: 'A' }
const PLAY: LibraryAction = { type: 'PLAY_TOGGLE', id: 'A' }

const { playback: silence } = createInitialState()
const NO_KEYS = { metaKey: false, ctrlKey: false }

interface Circumstances {
  autoPlay?: boolean
  playing?: boolean
  audioMissing?: boolean
}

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
  // The id has to be set along with playing: a click pauses only when the track that plays is the
  // clicked one.
  const playback = playing ? { ...silence, playing, recordingId: 'A' } : silence
  const clicked = recording('A', { audioMissing })
  expect(rowClickActions(clicked, playback, { ...NO_KEYS, ...keys }, { autoPlay })).toEqual(actions)
})

const HANDED_ON = [
  'Share private link',
  'Save as Video…',
  'Share to Reddit…',
  'Save Audio to Downloads',
  'Send to Notes',
]
const OTHER = ['Share to Other…']

test.each([
  ['a Voice Memo', recording('A'), ['A'], [['Re-process', ...HANDED_ON], OTHER]],
  [
    'an archived one',
    recording('A', { trashed: true }),
    ['A'],
    [['Re-process', ...HANDED_ON], ['Restore'], OTHER],
  ],
  ['a take', take(2), ['take:A2'], [['Re-process', ...HANDED_ON], ['Move to Trash'], OTHER]],
  [
    'an archived take',
    take(2, 'A', { trashed: true }),
    ['take:A2'],
    [['Re-process', ...HANDED_ON], ['Restore'], OTHER],
  ],
  ['a take among others', take(2), ['take:A2', 'A'], [['Re-process', 'Send to Notes']]],
])('the menu of %s', (_what, track, ids, labels) => {
  // Labels stay nested by group, so a group left empty and not dropped would fail the comparison.
  const shown = (edition: Edition | null) =>
    trackMenuItems(track, ids, edition).map((group) => group.map(({ label }) => label))
  expect(shown(null)).toEqual(labels)
  // Only the one label may go with this edition. For a take among others the filter takes nothing
  // out, as the several chosen tracks have no sharing anyway.
  expect(shown('work').flat()).toEqual(labels.flat().filter((label) => label !== 'Share to Reddit…'))
})
