/*
 * Sends tag actions to one shared library and compares what changedBy reports: changed recordings
 * under their ids, changed state fields under their names, or null if nothing changed. The table
 * covers adding, removing, renaming and the question before a deletion. Separate tests confirm a
 * deletion and check the two functions that list tags.
 */
import { expect, test } from 'vitest'
import { getLibraryTags, tagsOnRecordings } from '../../data/userTags.ts'
import { changedBy, library } from '../../testing/library.ts'
import { recording } from '../../testing/recordings.ts'
import { libraryReducer } from '../libraryReducer.ts'
import type { LibraryAction } from '../libraryState.ts'

/**
 * B is full with a, b, c and d, yet A takes 'Live' on top of five tags: the app's own, such as
 * Keepers, guitar and Mined, don't count towards the limit of four. D is archived and shows which
 * actions reach that far.
 */
const state = library(
  [
    recording('A', { tags: ['Demo', 'Bridge', 'Keepers', 'guitar', 'Mined'] }),
    recording('B', { tags: ['a', 'b', 'c', 'd', 'Hold'] }),
    recording('C', { tags: [] }),
    recording('D', { tags: ['demo', 'Old'], trashed: true }),
  ],
  { selectedIds: ['A', 'C'], tagFilter: 'Demo' },
)

// Tagging many passes over B, which is full, and still empties the choice; a blank tag changes
// nothing, not even the choice. Renaming 'a' to 'C' on B meets the 'c' already there, so the new
// form takes the place of 'a' and 'c' goes. The question before deleting counts 1 song, A, because
// D is archived.
test.each<[string, LibraryAction, object | null]>([
  [
    'a new tag takes the form the library has',
    { type: 'ADD_TAG', id: 'C', tag: ' demo ' },
    { C: { tags: ['Demo'] } },
  ],
  ['there is no fifth tag', { type: 'ADD_TAG', id: 'B', tag: 'Demo' }, null],
  ['a tag is there once', { type: 'ADD_TAG', id: 'A', tag: 'DEMO' }, null],
  ['"maybe" is the app’s own', { type: 'ADD_TAG', id: 'C', tag: ' maybe' }, null],
  [
    'many get a tag at once',
    { type: 'BULK_ADD_TAG', ids: ['A', 'B', 'C'], tag: 'Live' },
    {
      A: { tags: ['Demo', 'Bridge', 'Keepers', 'guitar', 'Mined', 'Live'] },
      C: { tags: ['Live'] },
      selectedIds: [],
    },
  ],
  ['no tag is no request', { type: 'BULK_ADD_TAG', ids: ['C'], tag: ' ' }, null],

  [
    'a tag goes in any case',
    { type: 'REMOVE_TAG', id: 'A', tag: 'DEMO' },
    { A: { tags: ['Bridge', 'Keepers', 'guitar', 'Mined'] } },
  ],
  [
    'Mined can be taken off one',
    { type: 'REMOVE_TAG', id: 'A', tag: 'mined' },
    { A: { tags: ['Demo', 'Bridge', 'Keepers', 'guitar'] } },
  ],
  ['but not off many', { type: 'BULK_REMOVE_TAG', ids: ['A'], tag: 'Mined' }, null],
  ['Keepers goes only by triage', { type: 'REMOVE_TAG', id: 'A', tag: 'Keepers' }, null],

  [
    'a renamed tag takes the archived ones and the filter along',
    { type: 'RENAME_TAG', from: 'DEMO', to: ' Sketch ' },
    {
      A: { tags: ['Sketch', 'Bridge', 'Keepers', 'guitar', 'Mined'] },
      D: { tags: ['Sketch', 'Old'] },
      tagFilter: 'Sketch',
    },
  ],
  [
    'two tags become one',
    { type: 'RENAME_TAG', from: 'a', to: 'C' },
    { B: { tags: ['C', 'b', 'd', 'Hold'] } },
  ],
  ['no tag becomes the app’s own', { type: 'RENAME_TAG', from: 'Demo', to: 'Hold' }, null],
  ['nor the other way round', { type: 'RENAME_TAG', from: 'Hold', to: 'Demo' }, null],

  [
    'deleting asks first, with the songs in sight',
    { type: 'REQUEST_DELETE_TAG', tag: 'demo', label: 'Demo' },
    { confirmation: { kind: 'delete_tag', tag: 'demo', label: 'Demo', songCount: 1 } },
  ],
  ['the app’s own are not deleted', { type: 'REQUEST_DELETE_TAG', tag: 'guitar', label: 'guitar' }, null],
])('%s', (_, action, changes) => {
  expect(changedBy(state, action)).toEqual(changes)
})

test('a deleted tag leaves every recording, archived ones too, and the filter', () => {
  // The request only puts the question; the tags go with CONFIRM. 'DEMO' has to match 'Demo' on A
  // and 'demo' on D.
  const asked = libraryReducer(state, { type: 'REQUEST_DELETE_TAG', tag: 'DEMO', label: 'Demo' })
  expect(changedBy(asked, { type: 'CONFIRM' })).toEqual({
    A: { tags: ['Bridge', 'Keepers', 'guitar', 'Mined'] },
    D: { tags: ['Old'] },
    confirmation: null,
    tagFilter: null,
  })
})

test('the library’s tags are the user’s own, each in the form met first, without regard to case or accents', () => {
  const listed = [
    recording('A', { tags: ['zoo', 'Été', 'Keepers'] }),
    recording('B', { tags: ['Gone'], trashed: true }),
    recording('C', { tags: ['Zoo', 'ZOO', 'eten', 'Sung'] }),
  ]
  // 'zoo' wins over 'Zoo' and 'ZOO' because A is listed first. 'Été' sorts as if it were 'ete',
  // hence before 'eten'. 'Gone' is left out, as it is only on an archived recording.
  expect(getLibraryTags(listed)).toEqual(['Été', 'eten', 'zoo'])
  // Here the archived B counts, since it is asked for by id. C has both 'Zoo' and 'ZOO' but counts
  // once, and the form is the first one met on B and C, not A's 'zoo'.
  expect(tagsOnRecordings(listed, ['B', 'C'])).toEqual([
    { tag: 'eten', count: 1 },
    { tag: 'Gone', count: 1 },
    { tag: 'Zoo', count: 1 },
  ])
})
