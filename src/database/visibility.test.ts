/*
 * Checks how a recording's name key is made, when a deleted recording stays hidden or comes back
 * after a rename, and how stored deletion names are replaced and cleared. The first two tables
 * need no database: the second hands the tombstone made by `nameTombstoneFor` straight to the
 * filter, as a write and a later listing would. The last test opens an index, since it is about
 * rows.
 */
import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import {
  clearDeletedNamesBySourceIds,
  getDeletedNamesBySourceIds,
  upsertDeletedNames,
} from './deletedNames.ts'
import type { RecordingState } from './recordingState.ts'
import { filterRecordingsByDeletedNames, nameTombstoneFor, recordingNameKey } from './visibility.ts'

// A title loses its outer spaces but keeps the inner ones, so 'Two  Words' still has two. A blank
// title gives way to the file's name without its folders and last extension: 'a.b.m4a' becomes
// 'a.b', while '.m4a' leaves nothing, hence null.
test.each([
  ['  New Song ', 'Recordings/x.m4a', 'new song'],
  ['Two  Words', null, 'two  words'],
  ['   ', 'Recordings/a.b.m4a', 'a.b'],
  [null, 'C:\\Memos\\ÉTÉ.M4A', 'été'],
  [null, ' Recordings/noextension ', 'noextension'],
  [null, '.m4a', null],
  ['', '  ', null],
  [null, null, null],
])('title %j at %j is known as %j', (title, originalRelativePath, key) => {
  expect(recordingNameKey({ title, originalRelativePath })).toBe(key)
})

/**
 * A case states just what is special about it. Left out, the id is 'A', the state 'deleted' and
 * both pairs of names are TITLES.
 */
interface Case {
  name: string
  id?: string
  state?: RecordingState
  /** The source's title and the working title at the deletion … */
  deletedAs?: [string, string] | null
  /** … and now. */
  now?: [string, string]
  /**
   * Null takes the source's key out of the finished tombstone, so that the filter compares the
   * working title alone.
   */
  rawNameKey?: null
  shown: boolean
  /**
   * Whether the id must be reported in `resurrectIds`. An archived recording is shown without
   * that, as it was never hidden.
   */
  back?: boolean
}

const TITLES: [string, string] = ['New Recording 4', 'Harbour Lights']

// One differing name is enough to come back. For 'Demo' the working key 'harbour lights' still
// matches, but 'demo' isn't the tombstone's 'new recording 4'.
test.each<Case>([
  { name: 'unchanged names', shown: false },
  { name: 'only case and outer spaces changed', now: [' new recording 4', 'HARBOUR LIGHTS '], shown: false },
  { name: 'renamed at the source', now: ['Demo', 'Harbour Lights'], shown: true, back: true },
  { name: 'a new working title', now: ['New Recording 4', 'Low Tide'], shown: true, back: true },
  {
    name: 'renamed, but the old source name was never kept',
    now: ['Demo', TITLES[1]],
    rawNameKey: null,
    shown: false,
  },
  { name: 'a take, renamed', id: 'take:1', now: ['Demo', 'Low Tide'], shown: false },
  { name: 'a clip, renamed', id: 'snip:1', now: ['Demo', 'Low Tide'], shown: false },
  { name: 'words only, renamed', id: 'note:1', now: ['Demo', 'Low Tide'], shown: true, back: true },
  { name: 'deleted on the phone, renamed', id: 'phone:1', now: ['Demo', 'Low Tide'], shown: false },
  { name: 'deleted without a tombstone', deletedAs: null, shown: false },
  { name: 'archived under the same names', state: 'trashed', shown: true },
])(
  '$name',
  ({ id = 'A', state = 'deleted', deletedAs = TITLES, now = TITLES, rawNameKey, shown, back = false }) => {
    const recording = ([title, working]: [string, string]) => ({
      sourceId: id,
      title,
      working,
      originalRelativePath: 'x.m4a',
    })
    // Null when the case has no names from the deletion or the id takes no tombstone. The map
    // below is then empty, and a deleted recording stays hidden whatever it's called now.
    const tombstone = deletedAs && nameTombstoneFor(recording(deletedAs), deletedAs[1])
    const listed = recording(now)
    // The filter pushes into this list instead of returning it, so each case needs its own.
    const resurrectIds: string[] = []
    const visible = filterRecordingsByDeletedNames(
      [listed],
      new Map([[id, state]]),
      new Map(tombstone ? [[id, rawNameKey === null ? { ...tombstone, rawNameKey } : tombstone]] : []),
      (it) => it.working,
      resurrectIds,
    )
    expect(visible).toEqual(shown ? [listed] : [])
    expect(resurrectIds).toEqual(back ? [id] : [])
  },
)

test('a later deletion replaces the names of an earlier one', () => {
  const index = openTestIndex()
  upsertDeletedNames(index, [
    { sourceId: 'a', nameKey: 'one', rawNameKey: 'raw' },
    { sourceId: 'b', nameKey: 'b' },
  ])
  // No source name is given this time. The row must end up with null there: if 'raw' stayed, the
  // recording would be compared with a name from the earlier deletion.
  upsertDeletedNames(index, [{ sourceId: 'a', nameKey: 'two' }])
  // An id without a row is passed too, and must do no harm.
  clearDeletedNamesBySourceIds(index, ['b', 'never there'])
  expect([...getDeletedNamesBySourceIds(index, ['a', 'b'])]).toEqual([
    ['a', { nameKey: 'two', rawNameKey: null }],
  ])
})
