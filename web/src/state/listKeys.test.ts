/*
 * Presses single keys against libraryKeyDown and settingsKeyDown without a DOM, and checks the one
 * thing each press leads to. Each table row gives a key and what differs from a default scene;
 * press builds a plain event, a store with mocked functions and a list snapshot from it, runs the
 * handler and boils the outcome down to an action, "undo", "taken" or "left". The scene is rows A
 * and B with A shown as open, so an expected id of C can't have come from the list. The last test
 * asks isTypingTarget directly.
 */
import { expect, test, vi } from 'vitest'
import { library } from '../testing/library.ts'
import type { LibraryState } from './libraryState.ts'
import { isTypingTarget, type ListKey, libraryKeyDown, settingsKeyDown } from './listKeys.ts'
import type { ShownListSnapshot } from './shownList.ts'

/** An element as far as the keys look at it: these selectors find something around it. */
const element = (tagName: string, ...around: string[]) =>
  ({
    tagName,
    isContentEditable: false,
    // Compares the parts of the selector as plain text, so a selector spelled differently in the
    // handlers finds nothing here. The tag name has no say: a BUTTON is found by "button" only if
    // that is listed in around. What is found keeps the same surroundings, so a second closest, as
    // from a button to its "[data-id]" row, works too.
    closest: (selector: string) =>
      selector.split(', ').some((one) => around.includes(one)) ? element(tagName, ...around) : null,
  }) as unknown as EventTarget

const body = element('BODY')
const field = element('INPUT')
const shown = { ids: ['A', 'B'], openId: 'A', isBlank: false, trash: false }

interface Press {
  key: string
  held?: Partial<ListKey>
  state?: Partial<LibraryState>
  /**
   * Null stands for no list at all. Left out, it becomes an empty object and the default rows
   * apply.
   */
  list?: Partial<ShownListSnapshot> | null
  keyDown?: typeof libraryKeyDown
}

/** The action that a key brings, "undo", "taken" when it only keeps the page from acting, or "left" to the page. */
function press({ key, held = {}, state = {}, list = {}, keyDown = libraryKeyDown }: Press) {
  const preventDefault = vi.fn()
  const dispatch = vi.fn()
  const undo = vi.fn()
  // The later spreads win, so held can replace any default, the target and defaultPrevented
  // included. It is a plain object: calling preventDefault is counted by the mock but doesn't
  // change defaultPrevented.
  const event = {
    ...{ key, code: '', metaKey: false, ctrlKey: false, shiftKey: false, altKey: false, repeat: false },
    ...{ target: body, defaultPrevented: false, preventDefault },
    ...held,
  }
  const store = { state: library([], state), dispatch, undo, refresh: vi.fn(), editsSaved: vi.fn() }
  // The chosen recording shows as open unless the case says otherwise. With activeRecordingId C
  // the snapshot has openId C, although its ids are still A and B.
  const openId = state.activeRecordingId ?? shown.openId
  // A null list goes through as null. An openId in list comes last and wins: activeRecordingId B
  // with list openId A gives a snapshot open at A, as while a track is recorded.
  keyDown(event, store, list && { ...shown, openId, ...list })
  const done = [...dispatch.mock.calls.flat(), ...undo.mock.calls.map(() => 'undo')]
  // A key that does something must also be kept from the page. As the handlers call preventDefault
  // at most once per press, this fails for a second action as well.
  expect(done.length).toBeLessThanOrEqual(preventDefault.mock.calls.length)
  return done[0] ?? (preventDefault.mock.calls.length ? 'taken' : 'left')
}

const command = { metaKey: true }
/**
 * Belongs to A, the row open by default. Escape ends the framing only while that track is open, so
 * activeRecordingId B is enough to leave the clip alone.
 */
const clip = { id: 'A', startSeconds: 1, endSeconds: 5 }
/**
 * C is in neither the rows nor the default snapshot, so PLAY_TOGGLE for C shows that the id fell
 * back to the playback.
 */
const heard = { recordingId: 'C', playing: false, positionSeconds: 0, speed: 1 }
const question = { kind: 'trash_one', id: 'A', title: '' } as const

// Several cases set up two candidates at once to pin down which goes first. For Delete,
// selectedIds C and B against rows A and B leave B; C and D leave nothing, so the open recording
// is taken. Command-B looks at activeRecordingId and not at the open row, which is why it selects
// all rows in the default scene even though A shows as open.
test.each<[string, Press, unknown]>([
  [
    'Escape answers the question first',
    { key: 'Escape', state: { confirmation: question, titleEditingId: 'A' } },
    { type: 'CANCEL_CONFIRM' },
  ],
  [
    'Escape leaves the title, also while typing',
    { key: 'Escape', held: { target: field }, state: { titleEditingId: 'A', selectedIds: ['A'] } },
    { type: 'END_TITLE_EDIT' },
  ],
  [
    'Escape lets go of a framed clip',
    { key: 'Escape', state: { snippetSelection: clip, selectedIds: ['A'] } },
    { type: 'END_SNIPPET_SELECT' },
  ],
  [
    'Escape leaves the clip of another track',
    { key: 'Escape', state: { snippetSelection: clip, activeRecordingId: 'B' } },
    'left',
  ],
  ['Escape ends a selection', { key: 'Escape', state: { selectedIds: ['A'] } }, { type: 'CLEAR_SELECTION' }],
  ['Escape with nothing to leave', { key: 'Escape' }, 'left'],
  [
    'an Escape that a menu took',
    { key: 'Escape', held: { defaultPrevented: true }, state: { selectedIds: ['A'] } },
    'left',
  ],

  ['Command-Z', { key: 'z', held: command }, 'undo'],
  ['Control-Z', { key: 'Z', held: { ctrlKey: true } }, 'undo'],
  ['Shift-Command-Z', { key: 'Z', held: { ...command, shiftKey: true } }, 'left'],
  ['Command-Z in a field is the field’s', { key: 'z', held: { ...command, target: field } }, 'left'],

  [
    'Space plays the chosen recording',
    { key: ' ', state: { activeRecordingId: 'C' } },
    { type: 'PLAY_TOGGLE', id: 'C' },
  ],
  [
    'Space plays the row that shows as open',
    { key: ' ', list: { openId: 'B' } },
    { type: 'PLAY_TOGGLE', id: 'B' },
  ],
  [
    'Space plays what was heard last when no row is listed',
    { key: ' ', list: { openId: null }, state: { playback: heard } },
    { type: 'PLAY_TOGGLE', id: 'C' },
  ],
  [
    'Space leaves the blank track open',
    { key: ' ', list: { openId: null, isBlank: true }, state: { playback: heard } },
    'taken',
  ],
  [
    'Space ends what is still heard over the blank track',
    { key: ' ', list: { openId: null, isBlank: true }, state: { playback: { ...heard, playing: true } } },
    { type: 'PLAY_TOGGLE', id: 'C' },
  ],
  ['Space never scrolls', { key: ' ', list: null }, 'taken'],
  ['Space in a field', { key: ' ', held: { target: field } }, 'left'],

  ['Up', { key: 'ArrowUp' }, { type: 'SELECT_RELATIVE', visibleIds: ['A', 'B'], direction: -1, fromId: 'A' }],
  [
    'Down with no open row',
    { key: 'ArrowDown', list: { openId: null } },
    { type: 'SELECT_RELATIVE', visibleIds: ['A', 'B'], direction: 1 },
  ],
  ['Down without a list', { key: 'ArrowDown', list: null }, 'left'],
  ['Command-A', { key: 'a', held: command }, { type: 'SELECT_ALL_VISIBLE', ids: ['A', 'B'] }],
  ['A', { key: 'a' }, 'left'],

  [
    'Command-B begins with the chosen recording',
    { key: 'b', held: command, state: { activeRecordingId: 'C' } },
    { type: 'TOGGLE_CHECKBOX', id: 'C' },
  ],
  [
    'Command-B chooses all rows when none is open',
    { key: 'b', held: command },
    { type: 'SELECT_ALL_VISIBLE', ids: ['A', 'B'] },
  ],
  ['Command-B with a selection', { key: 'b', held: command, state: { selectedIds: ['A'] } }, 'taken'],

  ['Return renames the row that shows as open', { key: 'Enter' }, { type: 'START_TITLE_EDIT', id: 'A' }],
  [
    'Return on a row means the recording',
    { key: 'Enter', held: { target: element('BUTTON', 'button', '[data-id]') } },
    { type: 'START_TITLE_EDIT', id: 'A' },
  ],
  [
    'Return on any other button presses it',
    { key: 'Enter', held: { target: element('BUTTON', 'button') } },
    'left',
  ],
  [
    'Return in an open menu that has nothing marked yet',
    { key: 'Enter', held: { target: element('DIV', '[role="menu"]') } },
    'left',
  ],
  ['Return without a list', { key: 'Enter', state: { activeRecordingId: 'C' }, list: null }, 'left'],
  ['Return while a question waits', { key: 'Enter', state: { confirmation: question } }, 'left'],

  [
    'Delete archives the selection',
    { key: 'Delete', state: { selectedIds: ['B', 'A'], activeRecordingId: 'C' } },
    { type: 'REQUEST_TRASH', ids: ['B', 'A'] },
  ],
  [
    'Delete leaves out what of the selection isn’t listed now',
    { key: 'Delete', state: { selectedIds: ['C', 'B'] } },
    { type: 'REQUEST_TRASH', ids: ['B'] },
  ],
  [
    'Delete means the open recording when the whole selection is out of sight',
    { key: 'Delete', state: { selectedIds: ['C', 'D'], activeRecordingId: 'B' } },
    { type: 'REQUEST_TRASH', ids: ['B'] },
  ],
  [
    'Backspace archives the open recording',
    { key: 'Backspace', state: { activeRecordingId: 'C' } },
    { type: 'REQUEST_TRASH', ids: ['C'] },
  ],
  [
    'Delete means the track that stays open while it’s recorded, whatever was clicked since',
    { key: 'Delete', state: { activeRecordingId: 'B' }, list: { openId: 'A' } },
    { type: 'REQUEST_TRASH', ids: ['A'] },
  ],
  [
    'Delete over the blank track',
    { key: 'Delete', state: { activeRecordingId: 'B' }, list: { openId: null } },
    'left',
  ],
  ['a Delete that is held down', { key: 'Delete', held: { repeat: true } }, 'taken'],
  ['Delete in the Archive', { key: 'Delete', list: { trash: true } }, 'left'],
  [
    'Delete without a list',
    { key: 'Delete', state: { activeRecordingId: 'C', selectedIds: ['C'] }, list: null },
    'left',
  ],
])('%s', (_, keyPress, result) => {
  // A fromId of null would fail the case of Down with no open row, so the property has to be left
  // out there.
  expect(press(keyPress)).toEqual(result)
})

test.each<[string, Partial<ListKey>, unknown]>([
  [' ', {}, { type: 'PLAY_TOGGLE', id: 'A' }],
  [' ', { target: element('BUTTON', 'button') }, 'left'],
  [' ', { target: field }, 'left'],
  ['z', command, 'undo'],
  ['Escape', {}, 'left'],
  ['b', command, 'left'],
  ['Delete', {}, 'left'],
])('of the library’s keys Settings has but two: "%s" %o', (key, held, result) => {
  // A is chosen and selected so that the library's own handler would act on Escape and Delete and
  // take Command-B. "left" therefore shows that Settings held the key back. Space still finds A,
  // because without a list the open id is activeRecordingId.
  const state = { activeRecordingId: 'A', selectedIds: ['A'] }
  expect(press({ key, held, state, keyDown: settingsKeyDown })).toEqual(result)
})

test('the focus is in something typed into', () => {
  // isContentEditable is false on each of these, so the third one counts only through closest.
  for (const target of [field, element('SELECT'), element('B', '[contenteditable="true"]')]) {
    expect(isTypingTarget(target)).toBe(true)
  }
  // A bare EventTarget has no tagName and is treated like null, as no element.
  for (const target of [body, element('B', '[contenteditable="false"]'), null, new EventTarget()]) {
    expect(isTypingTarget(target)).toBe(false)
  }
})
