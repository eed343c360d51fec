/*
 * Checks how the library takes in the server's list, by a full load (LOAD_SUCCESS) or a background
 * refresh (MERGE_RECORDINGS). The refresh has to spare what the user is typing, has removed or has
 * set here, while the load replaces the list and resets what was open. Most expectations go
 * through changedBy, which gives the differences from the state before, or null where there are
 * none.
 */
import { expect, test } from 'vitest'
import type { UiRecording } from '../../data/types.ts'
import { changedBy, library } from '../../testing/library.ts'
import { recording } from '../../testing/recordings.ts'
import { libraryReducer } from '../libraryReducer.ts'
import type { LibraryState } from '../libraryState.ts'

/**
 * These equal what library() starts with, so they don't show up as changes in the tests below.
 */
const totals = {
  sourceLabel: null,
  withAudioCount: 0,
  totalAudioBytes: 0,
  totalAudioBytesLabel: '0 B',
  analyzedCount: 0,
  notListedCount: 0,
}
const refresh = (recordings: UiRecording[]) => ({ type: 'MERGE_RECORDINGS', ...totals, recordings }) as const
const load = (recordings: UiRecording[]) => ({ type: 'LOAD_SUCCESS', ...totals, recordings }) as const
const words = [{ t: 0, text: 'Driving' }]

test('a refresh that brings nothing new gives the very same state, though every record comes anew', () => {
  const listed = () => [recording('A', { transcript: words }), recording('B', { tags: ['Demo'] })]
  // The clone shares no object with the known list, so the recordings have to be compared by value
  // for the old state to survive.
  expect(changedBy(library(listed()), refresh(structuredClone(listed())))).toBeNull()
})

// The first case keeps the known recording outright. In the second a title could come through, but
// the one sent isn't marked as edited by a user.
test.each<[string, Partial<UiRecording>, Partial<LibraryState>]>([
  ['its title is being typed', {}, { titleEditingId: 'A' }],
  ['it is being processed', { processingState: 'analyzing' }, {}],
])('a refresh leaves a recording whole while %s', (_, known, state) => {
  const sent = [recording('A', { title: 'New', tags: ['Demo'] })]
  expect(changedBy(library([recording('A', known)], state), refresh(sent))).toBeNull()
})

// The tags sent along are held back until processing is over; the title fields alone pass.
test('a take that is being processed is called after its renamed song at once', () => {
  const state = library([recording('A', { processingState: 'analyzing', title: 'Quay — Take 2' })])
  const named = { title: 'Harbour — Take 2', titleUserEdited: true }
  expect(changedBy(state, refresh([recording('A', { ...named, tags: ['Demo'] })]))).toEqual({ A: named })
})

// Each action below makes a local edit, and the server then sends a different value for each of
// those fields.
test('a refresh takes over what was changed elsewhere, but a style and a role set here stay until a full load', () => {
  let state = library([recording('A', { tags: ['Mine'], reviewed: true })])
  for (const action of [
    { type: 'SET_CATEGORY', id: 'A', category: 'Lyric' },
    { type: 'SET_CONTENT_STYLE', id: 'A', contentStyle: 'Sung' },
    { type: 'SET_ROLE', id: 'A', role: 'Verse' },
    { type: 'RENAME', id: 'A', title: 'Home' },
    { type: 'UPDATE_TRANSCRIPT', id: 'A', transcript: words },
  ] as const) {
    state = libraryReducer(state, action)
  }
  // The classification is taken out so that it can be put back with the category that was sent, as
  // the two have to agree.
  const { classification, ...sent } = recording('A', {
    title: 'From the phone',
    titleUserEdited: true,
    category: 'Song Sketch',
    tags: ['Theirs'],
    transcript: [{ t: 0, text: 'Sailing' }],
    transcriptUserEdited: true,
    trashed: true,
    contentStyle: 'Guitar',
  })
  const theirs = { ...sent, classification: { ...classification, category: sent.category } }
  const merged = libraryReducer(state, refresh([theirs]))
  // The category set here gives way although its source is 'user'; style and role are the two that
  // are carried over, each with its source.
  expect(merged.recordings).toEqual([
    {
      ...theirs,
      contentStyle: 'Sung',
      classification: {
        ...theirs.classification,
        contentStyle: 'Sung',
        contentStyleSource: 'user',
        suggestedRole: 'Verse',
        roleSource: 'user',
      },
    },
  ])
  // The same list again must give the identical object, own style and role included.
  expect(libraryReducer(merged, refresh([theirs]))).toBe(merged)
  expect(libraryReducer(merged, load([theirs])).recordings).toEqual([theirs])
})

// B is held back while the server still sends it. Once a refresh comes without B, its id is
// dropped from removedIds, so a later B would be let in again.
test('what was removed here stays out until the server has dropped it, and a full load shows it again', () => {
  const [a, b, c] = [recording('A'), recording('B'), recording('C')]
  const removed = library([a], { removedIds: ['B'] })
  expect(changedBy(removed, refresh([c, b, a]))).toEqual({ C: c })
  expect(changedBy(removed, refresh([a]))).toEqual({ removedIds: [] })
  expect(changedBy(removed, load([a, b]))).toEqual({ B: b, removedIds: [] })
})

test('what a refresh no longer lists is neither chosen, open nor playing', () => {
  const playback = { recordingId: 'B', playing: true, positionSeconds: 9, speed: 1.5 }
  const state = library([recording('A'), recording('B')], {
    selectedIds: ['B', 'A'],
    activeRecordingId: 'B',
    playback,
  })
  // No neighbour opens here, unlike after archiving. The speed outlives the stop.
  expect(changedBy(state, refresh([recording('A')]))).toEqual({
    selectedIds: ['A'],
    activeRecordingId: null,
    playback: { recordingId: null, playing: false, positionSeconds: 0, speed: 1.5 },
  })
})

test('a track that was removed elsewhere stays while its words are being typed', () => {
  const state = library([recording('A'), recording('note:1'), recording('B')], {
    activeRecordingId: 'note:1',
  })
  const left = [recording('A'), recording('B')]
  // The track is put back at index 1, where it stood between A and B, so even the order is
  // unchanged.
  expect(changedBy(state, { ...refresh(left), editedWordsId: 'note:1' })).toBeNull()
  // The undefined stands for a recording that has left the list.
  expect(changedBy(state, refresh(left))).toEqual({ 'note:1': undefined, activeRecordingId: null })
})

test('a full load closes and stops what was open, and keeps filters and questions', () => {
  const state = library([recording('A')], {
    loadStatus: 'loading',
    search: 'night',
    titleEditingId: 'A',
    selectedIds: ['A'],
    activeRecordingId: 'A',
    playback: { recordingId: 'A', playing: true, positionSeconds: 9, speed: 2 },
  })
  // The search and the title being edited aren't among the changes, so they stay.
  expect(changedBy(state, load([recording('A')]))).toEqual({
    loadStatus: 'ready',
    selectedIds: [],
    activeRecordingId: null,
    playback: { recordingId: null, playing: false, positionSeconds: 0, speed: 2 },
  })
})

// The new recording points back to the track by madeOn, and through that the open panel and the
// title field move from note:1 to rec:1.
test('what is under the user’s hands on a words-only track goes on with the recording that has taken its place', () => {
  const note = recording('note:1', { wordsOnly: true })
  const made = recording('rec:1', { madeOn: 'note:1' })
  const open = { activeRecordingId: 'note:1', titleEditingId: 'note:1' }
  const state = libraryReducer(library([note], open), refresh([made]))
  expect(state).toMatchObject({ activeRecordingId: 'rec:1', titleEditingId: 'rec:1' })
  // An edit that was begun before.
  const typed = libraryReducer(state, { type: 'UPDATE_TRANSCRIPT', id: 'note:1', transcript: words })
  // The action still carries the old id, and its words have to reach rec:1.
  expect(typed.recordings[0]?.transcript).toEqual(words)
  // As long as both are there, the track is still the track.
  expect(libraryReducer(library([note], open), refresh([note, made]))).toMatchObject(open)
})
