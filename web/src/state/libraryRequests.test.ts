/*
 * Checks what an action makes the server hear, in two steps. The first table looks at the label
 * patches alone; the second sends whole requests to a made-up server and compares the path and
 * body it received. Both start from the state before the action, as the code under test expects.
 */
import { expect, test } from 'vitest'
import { library } from '../testing/library.ts'
import { madeUpServer } from '../testing/madeUpServer.ts'
import { recording } from '../testing/recordings.ts'
import { labelPatchesFor, requestFor } from './libraryRequests.ts'
import type { LibraryAction, LibraryState } from './libraryState.ts'

/**
 * The selection holds an id that isn't in the library, so bulk cases show it being skipped. A and
 * B spell Demo differently and B is archived, which lets a rename or deletion prove that it
 * ignores case and reaches the Archive.
 */
const state = (known: Partial<LibraryState> = {}) =>
  library(
    [
      recording('A', { tags: ['Demo', 'Mined'] }),
      recording('B', { tags: ['demo', 'live'], trashed: true }),
      recording('C', { tags: ['Hold'] }),
    ],
    { selectedIds: ['C', 'gone'], ...known },
  )

// An empty list means the action deals in labels but has nothing to store here; null means it has
// no label patches at all. ` dEMO` takes the spelling Demo that A already uses. Renaming DEMO to
// Live leaves B with one Live, not two.
test.each<[LibraryAction, unknown]>([
  [{ type: 'SET_TRIAGE', id: 'C', triage: 'keepers' }, [{ id: 'C', tags: ['Keepers'] }]],
  // Its tags aren't known any more, and would be lost.
  [{ type: 'SET_TRIAGE', id: 'gone', triage: 'keepers' }, []],
  [{ type: 'REMOVE_TAG', id: 'gone', tag: 'demo' }, []],
  [{ type: 'BULK_ADD_TAG', ids: ['gone', 'C'], tag: ' dEMO' }, [{ id: 'C', tags: ['Hold', 'Demo'] }]],
  [{ type: 'BULK_SET_TRIAGE', triage: 'keepers' }, [{ id: 'C', tags: ['Keepers'], reviewed: true }]],
  [{ type: 'BULK_SET_TRIAGE', triage: 'backlog' }, [{ id: 'C', tags: [] }]],
  [{ type: 'ADD_TAG', id: 'A', tag: 'Keepers' }, [{ id: 'A', tags: ['Demo', 'Mined'] }]],
  [{ type: 'REMOVE_TAG', id: 'A', tag: 'mined' }, [{ id: 'A', tags: ['Demo'] }]],
  [{ type: 'BULK_REMOVE_TAG', ids: ['A'], tag: 'mined' }, []],
  [
    { type: 'RENAME_TAG', from: 'DEMO', to: ' Live ' },
    [
      { id: 'A', tags: ['Live', 'Mined'] },
      { id: 'B', tags: ['Live'] },
    ],
  ],
  [{ type: 'RENAME_TAG', from: 'demo', to: 'Maybe' }, []],
  [
    {
      type: 'SET_LABELS',
      items: [
        { id: 'A', tags: [] },
        { id: 'B', reviewed: false },
      ],
    },
    [
      { id: 'A', tags: [] },
      { id: 'B', reviewed: false },
    ],
  ],
  [
    { type: 'SET_TRIM', id: 'A', trimStartSeconds: null, trimEndSeconds: 5 },
    [{ id: 'A', trimStartSeconds: null, trimEndSeconds: 5 }],
  ],
  [{ type: 'SET_CONTENT_STYLE', id: 'A', contentStyle: 'Sung' }, null],
])('%j stores %j', (action, patches) => {
  expect(labelPatchesFor(state(), action)).toEqual(patches)
})

/**
 * Carries no ids: what is being confirmed stands in the state's `confirmation`.
 */
const CONFIRM = { type: 'CONFIRM' } as const

// The last column is the path and body of the one expected edit, or an empty list for none. Ids
// are escaped in paths, so `g/1` must arrive as `g%2F1` and not as two path segments.
test.each<[string, Partial<LibraryState>, LibraryAction, unknown[]]>([
  ['restoring', {}, { type: 'RESTORE', ids: ['B'] }, ['recordings/state', { ids: ['B'], state: 'active' }]],
  [
    'one archived after a question',
    { confirmation: { kind: 'trash_one', id: 'A', title: '' } },
    CONFIRM,
    ['recordings/state', { ids: ['A'], state: 'trashed' }],
  ],
  [
    'gone for good',
    { confirmation: { kind: 'delete_permanent', ids: ['B'] } },
    CONFIRM,
    ['recordings/state', { ids: ['B'], state: 'deleted' }],
  ],
  [
    'a tag deleted everywhere',
    { confirmation: { kind: 'delete_tag', tag: 'DEMO', label: '', songCount: 1 } },
    CONFIRM,
    [
      'recordings/labels',
      {
        items: [
          { id: 'A', tags: ['Mined'], knownTags: ['Demo', 'Mined'] },
          { id: 'B', tags: ['live'], knownTags: ['demo', 'live'] },
        ],
      },
    ],
  ],
  [
    'a tag nobody carries any more',
    { confirmation: { kind: 'delete_tag', tag: 'old', label: '', songCount: 1 } },
    CONFIRM,
    [],
  ],
  [
    "a take's file",
    { confirmation: { kind: 'trash_file', id: 'take:1', title: '' } },
    CONFIRM,
    ['recordings/take%3A1/trash-file', null],
  ],
  ['no question', {}, CONFIRM, []],
  ['a question asked', {}, { type: 'REQUEST_TRASH', ids: ['A'] }, []],
  ['a song group dismissed', {}, { type: 'REMOVE_SONG_GROUP', id: 'g/1' }, ['groups/g%2F1/dismiss', null]],
])('%s: the server hears exactly that', async (_case, known, action, edit) => {
  // When there is no request, the optional chain skips both `send` and `catch`, and the server's
  // list stays empty.
  const server = madeUpServer([])
  await requestFor(state(known), action)
    ?.send(() => {})
    // Only what was asked matters here.
    .catch(() => {})
  // Comparing the whole list also catches a request sent twice.
  expect(server.edits).toEqual(edit.length ? [edit] : [])
})
