/*
 * Runs actions through the reducer and compares what differs afterwards, so an unwanted side
 * change fails a test just as a missing one does. One shared state with a selection, a tag filter
 * and a song group feeds the first table, while actions that should do nothing start from a
 * library with a single recording. `changedBy` answers with changed state fields and, under their
 * ids, changed recordings, or with null when the same state object came back. The rest covers what
 * an analysis may overwrite, unknown actions, and the layout kept in `localStorage`.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { SongGroup } from '#shared/songGroup.ts'
import { changedBy, library } from '../testing/library.ts'
import { recording, take } from '../testing/recordings.ts'
import { libraryReducer } from './libraryReducer.ts'
import { createInitialState, type LibraryAction, type LibraryState } from './libraryState.ts'

// Some tests replace `localStorage`, and a stub left in place would decide the layout that a later
// test starts with.
afterEach(() => vi.unstubAllGlobals())

/**
 * Only suggested, so that CONFIRM_SONG_GROUP has a status to change.
 */
const group: SongGroup = {
  id: 'G',
  name: 'Night drive',
  status: 'suggested',
  createdAt: '',
  updatedAt: '',
  members: [],
}
/**
 * Two different texts, so a case can tell which of them ended up in `transcript` and which in
 * `originalTranscript`.
 */
const words = [{ t: 0, text: 'Driving' }]
const edited = [{ t: 0, text: 'Driving home' }]

/**
 * A and B are selected, so the bulk cases reach both. They differ on purpose: A already is a
 * reviewed keeper, while B has no such tag, comes from another source and has words without an
 * original. The tag filter is set so that the filter cases can show it being cleared.
 */
const state = library(
  [
    recording('A', { tags: ['Demo', 'Keepers'], reviewed: true }),
    recording('B', { sourceDeviceId: 'takes', transcript: words, originalTranscript: null }),
    recording('C', { processingState: 'failed' }),
    take(2, 'A'),
  ],
  { songGroups: [group], selectedIds: ['A', 'B'], tagFilter: 'Demo' },
)
/**
 * The classification a made-up recording starts with. The bulk category case spreads it and
 * replaces two fields, which shows that the others stay.
 */
const { classification } = recording('A')

// Keys of the expected object are state fields or recording ids, and what didn't change must be
// absent. Setting keepers on the selection lists B alone, since A has the tag and is reviewed
// already; setting backlog lists A alone, which goes from Demo and Keepers to Demo and stays
// reviewed. Renaming A queues a phone sync, renaming B doesn't.
test.each<[LibraryAction, object]>([
  [{ type: 'LOAD_START' }, { loadStatus: 'loading' }],
  [
    { type: 'LOAD_ERROR', message: 'No library' },
    { loadStatus: 'error', loadError: 'No library' },
  ],

  [
    { type: 'SET_SIDEBAR_FILTER', filter: 'trash' },
    { sidebarFilter: 'trash', selectedIds: [] },
  ],
  [
    { type: 'SET_TRIAGE_FILTER', triage: 'hold' },
    { triageFilter: 'hold', tagFilter: null, selectedIds: [] },
  ],
  [
    { type: 'SET_GROUP_FILTER', groupId: 'G' },
    { groupFilter: 'G', tagFilter: null, selectedIds: [] },
  ],
  [{ type: 'SET_SEARCH', search: 'night' }, { search: 'night' }],

  [{ type: 'CONFIRM_SONG_GROUP', id: 'G' }, { songGroups: [{ ...group, status: 'confirmed' }] }],
  [
    { type: 'UPSERT_SONG_GROUP', group: { ...group, id: 'H' } },
    { songGroups: [group, { ...group, id: 'H' }] },
  ],

  [
    { type: 'RENAME', id: 'A', title: ' New ' },
    {
      A: {
        title: ' New ',
        suggestedTitle: ' New ',
        titleUserEdited: true,
        phoneSyncError: null,
        phoneSyncStatus: 'queued',
      },
    },
  ],
  [
    { type: 'RENAME', id: 'B', title: 'New' },
    { B: { title: 'New', suggestedTitle: 'New', titleUserEdited: true, phoneSyncError: null } },
  ],
  [
    { type: 'APPLY_TITLE_SUGGESTION', id: 'A', title: 'Home' },
    { A: { title: 'Home', suggestedTitle: 'Home' } },
  ],
  [
    {
      type: 'SET_PHONE_SYNC_STATUSES',
      jobs: [
        { id: 'A', status: 'done' },
        { id: 'B', status: 'failed', error: 'Locked' },
      ],
    },
    {
      A: { phoneSyncStatus: 'done', phoneSyncError: null },
      B: { phoneSyncStatus: 'failed', phoneSyncError: 'Locked' },
    },
  ],

  [
    { type: 'BULK_SET_CATEGORY', category: 'Lyric' },
    Object.fromEntries(
      ['A', 'B'].map((id) => [
        id,
        {
          category: 'Lyric',
          classification: { ...classification, category: 'Lyric', categorySource: 'user' },
        },
      ]),
    ),
  ],
  [{ type: 'SET_TRIAGE', id: 'A', triage: 'hold' }, { A: { tags: ['Demo', 'Hold'] } }],
  [{ type: 'BULK_SET_TRIAGE', triage: 'keepers' }, { B: { tags: ['Keepers'], reviewed: true } }],
  [{ type: 'BULK_SET_TRIAGE', triage: 'backlog' }, { A: { tags: ['Demo'] } }],
  [
    {
      type: 'SET_LABELS',
      items: [
        { id: 'A', tags: ['Demo', 'Keepers'], reviewed: false },
        { id: 'B', tags: ['Bridge'] },
        { id: 'B', reviewed: true },
      ],
    },
    { A: { reviewed: false }, B: { tags: ['Bridge'], reviewed: true } },
  ],

  [
    { type: 'UPDATE_TRANSCRIPT', id: 'B', transcript: edited },
    { B: { transcript: edited, originalTranscript: edited, transcriptUserEdited: true } },
  ],
  [
    { type: 'UPDATE_TRANSCRIPT', id: 'B', transcript: edited, originalTranscript: words, userEdited: false },
    { B: { transcript: edited, originalTranscript: words } },
  ],
  [
    { type: 'UPDATE_TRANSCRIPT', id: 'B', transcript: null },
    { B: { transcript: null, transcriptUserEdited: true } },
  ],
  [{ type: 'RESET_TRANSCRIPT', id: 'B' }, { B: { transcript: null } }],

  [{ type: 'RETRY_PROCESSING', id: 'C' }, { C: { processingState: 'analyzing' } }],
])('%o changes only what it says', (action, changes) => {
  // `toEqual` fails on an extra changed field too, so each row is the full list of changes.
  expect(changedBy(state, action)).toEqual(changes)
})

// Handing back the same object matters because `useSyncExternalStore` compares by identity: an
// equal copy would redraw every reader of the library. The SET_LABELS row brings a new array with
// the same tag, so labels must be compared by content there.
test.each<LibraryAction>([
  { type: 'SET_SEARCH', search: '' },
  { type: 'SET_TAG_FILTER', tag: null },
  { type: 'SET_SONG_GROUPS', groups: [] },
  { type: 'RENAME_SONG_GROUP', id: 'gone', name: 'Song' },
  { type: 'CLEAR_SELECTION' },
  { type: 'SELECT_RELATIVE', visibleIds: [], direction: 1 },
  { type: 'END_TITLE_EDIT' },
  { type: 'SET_SNIPPET_RANGE', id: 'A', startSeconds: 1, endSeconds: 2 },
  { type: 'END_SNIPPET_SELECT' },
  { type: 'SET_TRIAGE', id: 'A', triage: 'keepers' },
  { type: 'SET_NOTE', id: 'gone', note: 'Words' },
  { type: 'SET_LABELS', items: [{ id: 'A', tags: ['Keepers'], reviewed: false }] },
  { type: 'RETRY_PROCESSING', id: 'A' },
  { type: 'REQUEST_TAG', kind: 'add', ids: [], anchor: { x: 1, bottom: 1 } },
  { type: 'CANCEL_TAG_REQUEST' },
  { type: 'REQUEST_TRASH', ids: ['gone'] },
  { type: 'REQUEST_TRASH_FILE', id: 'A' },
  { type: 'RESTORE', ids: ['A'] },
  { type: 'CONFIRM' },
  { type: 'CANCEL_CONFIRM' },
  { type: 'PAUSE' },
  { type: 'SEEK', positionSeconds: 5 },
])('%o has nothing to change here and gives the very same state', (action) => {
  // A fresh library with nothing selected, asked, edited or playing, which is why the clearing and
  // cancelling actions find nothing to do.
  expect(changedBy(library([recording('A', { tags: ['Keepers'] })]), action)).toBeNull()
})

/**
 * `as const` keeps the type and status as literals, without which the object wouldn't fit
 * `LibraryAction`.
 */
const heard = {
  type: 'APPLY_ANALYSIS',
  id: 'A',
  status: 'ready',
  contentStyle: 'Guitar',
  confidence: 0.9,
  description: 'A guitar',
  components: [],
} as const

// The same analysis is applied before and after the user picks a style, then once more as a
// failure.
test('an analysis sets the style, unless the user did, and a failed one only says why', () => {
  // A is the first recording in the shared state, so index 0 is the one analysed.
  const after = (before: LibraryState, action: LibraryAction) => libraryReducer(before, action).recordings[0]
  expect(after(state, heard)).toMatchObject({
    processingState: 'ready',
    contentStyle: 'Guitar',
    classification: { contentStyle: 'Guitar', contentStyleSource: 'machine', contentDescription: 'A guitar' },
  })
  // Choosing a style marks its source as the user. The next analysis must then leave Sung alone,
  // yet still store its confidence of 0.9.
  const sung = libraryReducer(state, { type: 'SET_CONTENT_STYLE', id: 'A', contentStyle: 'Sung' })
  expect(after(sung, heard)).toMatchObject({
    contentStyle: 'Sung',
    classification: { contentStyle: 'Sung', contentStyleSource: 'user', confidence: 0.9 },
  })
  // The spread still carries Guitar and 0.9, so this shows that a failure ignores both: confidence
  // becomes 0, and without an error message the description falls back to a fixed text.
  expect(after(sung, { ...heard, status: 'failed' })).toMatchObject({
    processingState: 'failed',
    contentStyle: 'Sung',
    classification: { contentDescription: 'Analysis failed: unknown error', confidence: 0 },
  })
})

// A layout that isn't known, or none stored at all, falls back to cards.
test.each([
  ['rows', 'rows'],
  ['cards', 'cards'],
  ['tiles', 'cards'],
  [null, 'cards'],
])('the layout %s from the last start shows as %s', (stored, layout) => {
  // Reading is enough here: creating the initial state must not need `setItem`.
  vi.stubGlobal('localStorage', { getItem: () => stored })
  expect(createInitialState().libraryLayout).toBe(layout)
})

test('an action that nobody knows changes nothing', () => {
  // The cast gets a type past the compiler that the union doesn't have. `toBe` asks for the same
  // object, not an equal one.
  expect(libraryReducer(state, { type: 'PAINT' } as unknown as LibraryAction)).toBe(state)
})

test('a chosen layout is there at the next start, and a storage that refuses changes nothing else', () => {
  // Plays the browser's storage, including its null for a key that was never set.
  const kept = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
  })
  // The returned state is dropped, so the storage is the one way for the second initial state to
  // learn of the rows.
  libraryReducer(createInitialState(), { type: 'SET_LIBRARY_LAYOUT', layout: 'rows' })
  expect(createInitialState().libraryLayout).toBe('rows')

  // Any call on null throws, both when the layout is read at the start and when it is written.
  vi.stubGlobal('localStorage', null)
  // The layout counts as changed, so the start fell back to something other than rows and the
  // choice still took effect.
  expect(changedBy(createInitialState(), { type: 'SET_LIBRARY_LAYOUT', layout: 'rows' })).toEqual({
    libraryLayout: 'rows',
  })
})
