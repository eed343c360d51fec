import { expect, test } from 'vitest'
import { takeNames } from '../../data/edition.ts'
import { recordButton } from './recordButton.ts'
import { panelWhileCapturing, recordingPillGoesTo } from './recordingOwner.ts'

const idle = { phase: 'idle', kind: null, parentId: 'A' } as const
const takeOfA = { phase: 'recording', kind: 'take', parentId: 'A' } as const
const onNote = { phase: 'recording', kind: 'new', parentId: 'note:1' } as const
const blank = { phase: 'recording', kind: 'new', parentId: null } as const

test.each([
  ['a track', 'A', idle, false, 'Record a Take', 'start'],
  ['words alone', 'note:1', idle, false, 'Record', 'start'],
  ['the blank track', null, idle, false, 'Record', 'start'],
  ['a full family', 'A', idle, true, 'This track has its 7 takes', null],
  ['the last take of a family', 'A', takeOfA, true, 'Stop recording', 'stop'],
  ['a take that is saved', 'A', { ...takeOfA, phase: 'saving' }, false, 'Saving the take', null],
  ['a take that is about to begin', 'A', { ...takeOfA, phase: 'starting' }, false, 'Record a Take', null],
  ['another track', 'B', takeOfA, false, 'Recording a take of another track', null],
  ['the blank track, over words that are recorded on', null, onNote, false, 'Stop recording', 'stop'],
  [
    'another track than one that waits for a microphone',
    'B',
    { ...takeOfA, phase: 'needs-input' },
    false,
    'Record a Take',
    'start',
  ],
] as const)('the button of %s', (_, recordingId, recorder, isFull, label, does) => {
  expect(recordButton(recordingId, recorder, isFull, takeNames('music'))).toMatchObject({ label, does })
})

test.each([
  [idle, true, null, { track: 'A' }],
  [takeOfA, true, { track: 'A' }, { track: 'A' }],
  [onNote, false, { track: 'note:1' }, { newRecording: true }],
  [onNote, true, { draft: true }, { newRecording: true }],
  [blank, false, { draft: true }, { newRecording: true }],
])('while %j the panel shows a Stop, and the settings lead there', (recorder, isDraftOpen, panel, place) => {
  expect(panelWhileCapturing(recorder, isDraftOpen)).toEqual(panel)
  expect(recordingPillGoesTo(recorder)).toEqual(place)
})
