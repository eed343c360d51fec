/*
 * Follows changes of a recording's state into two places, the stored state and the outbox from
 * which the phone is told, and checks that they agree. A change to the same state queues nothing,
 * and one made inside `withoutOutboxEmission` is stored without an op. The tests share `index`,
 * which is opened anew before each.
 */
import type { Database } from 'better-sqlite3'
import { beforeEach, expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import type { LifecycleState } from '../shared/syncOp.ts'
import { deleteOutboxOps, listOutboxOps, withoutOutboxEmission } from './outbox.ts'
import {
  clearRecordingState,
  clearRecordingStates,
  getRecordingState,
  getRecordingStates,
  setRecordingState,
  setRecordingStates,
} from './recordingState.ts'

let index: Database

beforeEach(() => {
  index = openTestIndex()
})

/**
 * One line per op, such as "a state.set trashed": the id, the type and the values of the payload.
 */
const queued = () =>
  listOutboxOps(index).map(({ sourceId, type, payload }) =>
    [sourceId, type, ...Object.values(payload)].join(' '),
  )

/**
 * Active is the absence of a row, so it is reached by clearing and can't be set.
 */
function bring(id: string, state: LifecycleState) {
  if (state === 'active') clearRecordingState(index, id)
  else setRecordingState(index, id, state)
}

test.each<[from: LifecycleState, to: LifecycleState, ops: string[]]>([
  ['active', 'trashed', ['a state.set trashed']],
  ['active', 'deleted', ['a state.set deleted']],
  ['trashed', 'deleted', ['a state.set deleted']],
  ['trashed', 'active', ['a state.set active']],
  ['deleted', 'active', ['a state.resurrect', 'a state.set active']],
  ['deleted', 'trashed', ['a state.resurrect', 'a state.set trashed']],
  ['trashed', 'trashed', []],
  ['active', 'active', []],
])('from %s to %s the phone is told %j', (from, to, ops) => {
  bring('a', from)
  // Drops what getting to `from` has queued, so that only the ops of the step under test are
  // compared.
  deleteOutboxOps(
    index,
    listOutboxOps(index).map((op) => op.id),
  )
  bring('a', to)
  expect(getRecordingState(index, 'a')).toBe(to)
  expect(queued()).toEqual(ops)
})

test('many at once: one op for each that changes, whatever the number of ids', () => {
  const ids = Array.from({ length: 1000 }, (_, at) => `id-${at}`)
  setRecordingState(index, 'id-999', 'trashed')
  // `id-999` is trashed already and adds no op, `id-5` comes twice and adds one. `note:1` gets its
  // state but no op.
  setRecordingStates(index, ['id-5', 'id-999', 'id-5', 'phone:1', 'note:1'], 'trashed')
  expect(queued()).toEqual([
    'id-999 state.set trashed',
    'id-5 state.set trashed',
    'phone:1 state.set trashed',
  ])

  // Just two of the 1000 ids have a state; the other 998 are active before and after.
  clearRecordingStates(index, ids)
  expect(queued().slice(3)).toEqual(['id-5 state.set active', 'id-999 state.set active'])
  expect([...getRecordingStates(index, [...ids, 'phone:1', 'note:1'])]).toEqual([
    ['note:1', 'trashed'],
    ['phone:1', 'trashed'],
  ])
})

test('a change whose op cannot be queued is not stored', () => {
  setRecordingState(index, 'a', 'trashed')
  // The state row is written before its op is queued, so `a` stays trashed only if the failing
  // insert undoes that write too.
  index.exec("CREATE TRIGGER full BEFORE INSERT ON sync_outbox BEGIN SELECT RAISE(ABORT, 'full'); END")
  expect(() => setRecordingState(index, 'a', 'deleted')).toThrow('full')
  expect(() => clearRecordingState(index, 'a')).toThrow('full')
  expect(getRecordingState(index, 'a')).toBe('trashed')
})

test("what a peer changed isn't sent back", () => {
  withoutOutboxEmission(() => setRecordingState(index, 'a', 'deleted'))
  expect(getRecordingState(index, 'a')).toBe('deleted')
  expect(queued()).toEqual([])
})
