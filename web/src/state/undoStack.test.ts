/*
 * Checks that undo entries lead back to the earlier state, and how they gather on the stack. The
 * tests run real actions through the reducer from one shared `start`: `act` collects the entries
 * on the way, and `takeBack` runs an entry's inverse actions through the same reducer. The results
 * are then compared with `start`, so it must never be changed in place. The last test is about
 * whether archiving asks first.
 */
import { expect, test } from 'vitest'
import { library } from '../testing/library.ts'
import { recording } from '../testing/recordings.ts'
import { archiveActionFor } from './archiveRequest.ts'
import { libraryReducer } from './libraryReducer.ts'
import type { LibraryAction, LibraryState } from './libraryState.ts'
import { popUndo, pushUndo, type UndoEntry, undoEntryFor, undoMenuLabel } from './undoStack.ts'

/**
 * A has no triage tag and isn't reviewed, B is on hold and reviewed, C is already archived. The
 * selected id `gone` belongs to no recording, so bulk actions have to pass over it.
 */
const start = library(
  [
    recording('A', { tags: ['Demo'] }),
    recording('B', { tags: ['Hold', 'Live'], reviewed: true }),
    recording('C', { trashed: true }),
  ],
  { selectedIds: ['A', 'gone', 'B'] },
)

/** Does what the store does with an action of the user's. */
function act(state: LibraryState, stack: readonly UndoEntry[], ...actions: LibraryAction[]) {
  let now = { state, stack }
  for (const action of actions) {
    // Taken before the reducer runs, because the inverse is built from the labels and titles that
    // the action is about to replace.
    const entry = undoEntryFor(now.state, action)
    now = { state: libraryReducer(now.state, action), stack: entry ? pushUndo(now.stack, entry) : now.stack }
  }
  return now
}

const takeBack = (state: LibraryState, entry: UndoEntry | null) =>
  (entry?.inverse ?? []).reduce<LibraryState>(libraryReducer, state)

// The first two rows mix recordings that change with some that don't. Archiving A, C and `gone`
// may only remember A: an inverse that also named C would bring back a recording that was archived
// before.
test.each<[string, LibraryAction]>([
  ['Archive', { type: 'ARCHIVE', ids: ['A', 'C', 'gone'] }],
  ['Restore', { type: 'RESTORE', ids: ['A', 'C'] }],
  ['Keep', { type: 'SET_TRIAGE', id: 'B', triage: 'keepers' }],
  ['Backlog', { type: 'SET_TRIAGE', id: 'B', triage: 'backlog' }],
  ['Reviewed', { type: 'MARK_REVIEWED', id: 'A', reviewed: true }],
  ['Hold', { type: 'BULK_SET_TRIAGE', triage: 'hold' }],
  ['Add tag', { type: 'ADD_TAG', id: 'A', tag: 'Live' }],
  ['Add tag', { type: 'BULK_ADD_TAG', ids: ['A', 'B'], tag: 'New' }],
  ['Remove tag', { type: 'BULK_REMOVE_TAG', ids: ['A', 'B'], tag: 'live' }],
])('Undo %s puts the recordings back as they were', (label, action) => {
  const { state, stack } = act(start, [], action)
  // Without a real change, the comparison after the undo would prove nothing.
  expect(state.recordings).not.toEqual(start.recordings)
  expect(undoMenuLabel(stack)).toBe(`Undo ${label}`)
  expect(takeBack(state, popUndo(stack).entry).recordings).toEqual(start.recordings)
})

test('an undone rename brings the old title back', () => {
  const { state, stack } = act(start, [], { type: 'RENAME', id: 'A', title: 'New' })
  expect(undoMenuLabel(stack)).toBe('Undo Rename')
  expect(takeBack(state, popUndo(stack).entry).recordings[0]?.title).toBe('Night drive')
})

// Each of these changes nothing undoable: C is archived already, A is neither archived nor
// reviewed and has this title, no question is open for `CONFIRM`, and notes have no undo entry
// here.
test.each<LibraryAction>([
  { type: 'ARCHIVE', ids: ['C', 'gone'] },
  { type: 'RESTORE', ids: ['A'] },
  { type: 'MARK_REVIEWED', id: 'A', reviewed: false },
  { type: 'RENAME', id: 'A', title: 'Night drive' },
  { type: 'SET_TRIAGE', id: 'gone', triage: 'hold' },
  { type: 'CONFIRM' },
  { type: 'SET_NOTE', id: 'A', note: 'Words' },
])('%o leaves nothing to undo', (action) => {
  expect(undoEntryFor(start, action)).toBeNull()
})

test('a yes to archiving can be undone, a yes to deleting cannot', () => {
  // The request itself adds no step. `CONFIRM` finds the ids in the open question, which is why
  // its entry depends on the state before it.
  const archive = act(start, [], { type: 'REQUEST_TRASH', ids: ['A', 'B'] }, { type: 'CONFIRM' })
  expect(undoMenuLabel(archive.stack)).toBe('Undo Archive')
  const remove = act(start, [], { type: 'REQUEST_DELETE_PERMANENT', ids: ['A'] }, { type: 'CONFIRM' })
  expect(undoMenuLabel(remove.stack)).toBe('Undo')
})

const keep = { type: 'SET_TRIAGE', id: 'A', triage: 'keepers' } as const
const mark = (reviewed: boolean, id = 'A') => ({ type: 'MARK_REVIEWED', id, reviewed }) as const

// In the second row the Keep remembers only tags, the first mark adds that A wasn't reviewed, and
// the second mark is dropped, since its inverse would set A to reviewed again.
test.each<[string, LibraryAction[], string[]]>([
  ['a Keep and its reviewed mark are one step', [keep, mark(true)], ['Keep']],
  ['so are further marks', [keep, mark(true), mark(false)], ['Keep']],
  ['however many', [keep, mark(true), mark(false), mark(true)], ['Keep']],
  ['the mark of another recording is a step of its own', [keep, mark(false, 'B')], ['Keep', 'Reviewed']],
  ['marks alone are steps of their own', [mark(true), mark(false)], ['Reviewed', 'Reviewed']],
  [
    'a step between parts them',
    [keep, { type: 'ADD_TAG', id: 'B', tag: 'New' }, mark(true)],
    ['Keep', 'Add tag', 'Reviewed'],
  ],
])('%s, and undoing all leads back to the start', (_, actions, labels) => {
  let { state, stack } = act(start, [], ...actions)
  expect(stack.map(({ label }) => label)).toEqual(labels)
  while (stack.length) {
    const { entry, rest } = popUndo(stack)
    state = takeBack(state, entry)
    stack = rest
  }
  expect(state.recordings).toEqual(start.recordings)
})

test('an edit that is saved again and again is one step, the latest', () => {
  const edit = (id: string): UndoEntry => ({ label: id, edit: id, inverse: [] })
  // The second '1' replaces the first and moves to the end, which gives 2, 1 and then Keep;
  // pushing '2' again leaves 1, Keep, 2.
  const { stack } = act(start, ['1', '2', '1'].map(edit).reduce(pushUndo, []), keep)
  expect(pushUndo(stack, edit('2')).map(({ label }) => label)).toEqual(['1', 'Keep', '2'])
})

test('the last twenty steps can be undone', () => {
  // One more than the cap: the titles run from '0' to '20', and the entry that leads back to the
  // title before '0' falls off the stack.
  const renames = Array.from({ length: 21 }, (_, n) => ({ type: 'RENAME', id: 'A', title: `${n}` }) as const)
  let { state, stack } = act(start, [], ...renames)
  // Goes on past the 20 entries on purpose: popping an empty stack gives null, which leaves the
  // state as it is.
  for (let step = 0; step < 25; step++) {
    const { entry, rest } = popUndo(stack)
    state = takeBack(state, entry)
    stack = rest
  }
  expect(state.recordings[0]?.title).toBe('0')
})

test('archiving asks only when the user wants to be asked', () => {
  const request = { type: 'REQUEST_TRASH', ids: ['A'], anchor: { x: 1, bottom: 2 } } as const
  expect(archiveActionFor(request, true)).toBe(request)
  expect(archiveActionFor(request, false)).toEqual({ type: 'ARCHIVE', ids: ['A'] })
  expect(archiveActionFor(keep, false)).toBe(keep)
})
