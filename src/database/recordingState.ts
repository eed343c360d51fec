/*
 * Stores which recordings are trashed or deleted, one row each, and queues ops that tell other
 * devices of the changes. Setting and clearing take the same path inside one transaction: read the
 * states from before, change the rows, then queue what `stateChangeOps` derives from the
 * difference. If queuing fails, the rows go back as well. The functions for one recording pass a
 * list of one to those for many.
 */
import { stateResurrectOp, stateSetOp } from '../shared/opBuilders.ts'
import type { LifecycleState, OutboxOp } from '../shared/syncOp.ts'
import type { ReadableIndex, WritableIndex } from './access.ts'
import { changeByIds, recordsByIds } from './byIds.ts'
import { enqueueOutboxOps } from './outbox.ts'
import { withTransaction } from './transaction.ts'

/** "trashed" is shown as archived and can be restored; "deleted" is hidden for good. No row means active. */
export type RecordingState = Exclude<LifecycleState, 'active'>

/** The states of the recordings that have one; the others are active. */
export const getRecordingStates = (index: ReadableIndex, sourceIds: readonly string[]) =>
  recordsByIds(
    index,
    'SELECT source_id AS sourceId, state FROM recording_state WHERE source_id IN ($ids)',
    sourceIds,
    (row: { sourceId: string; state: RecordingState }) => row.state,
  )

/** Since when each has been archived or deleted. */
export const getStateTimesByIds = (index: ReadableIndex, sourceIds: readonly string[]) =>
  recordsByIds(
    index,
    'SELECT source_id AS sourceId, updated_at AS updatedAt FROM recording_state WHERE source_id IN ($ids)',
    sourceIds,
    ({ updatedAt }: { sourceId: string; updatedAt: string }) => updatedAt,
  )

export const getRecordingState = (index: ReadableIndex, sourceId: string): LifecycleState =>
  getRecordingStates(index, [sourceId]).get(sourceId) ?? 'active'

/** Where devices merge their changes, a deletion outranks every later state until it is taken back by name. */
export function stateChangeOps(sourceId: string, from: string, to: LifecycleState): OutboxOp[] {
  // Trashing what is trashed gives no op. From deleted to trashed gives two, and their order
  // counts: the resurrect has to come before the set, which would otherwise lose against the
  // deletion.
  if (from === to) return []
  const set = stateSetOp(sourceId, to)
  return from === 'deleted' ? [stateResurrectOp(sourceId), set] : [set]
}

export function setRecordingStates(
  index: WritableIndex,
  sourceIds: readonly string[],
  state: RecordingState,
) {
  if (!sourceIds.length) return
  withTransaction(index, () => {
    // Must be read before the writes, or each id would already have its new state and no op would
    // come out.
    const before = getRecordingStates(index, sourceIds)
    const now = new Date().toISOString()
    const write = index.prepare(
      `INSERT INTO recording_state (source_id, state, updated_at) VALUES (?, ?, ?)
       ON CONFLICT (source_id) DO UPDATE SET state = excluded.state, updated_at = excluded.updated_at`,
    )
    // An id given twice would otherwise queue its op twice, as `before` doesn't change in between.
    const ids = [...new Set(sourceIds)]
    // An id that is already in this state is written too: that renews its `updated_at`, but queues
    // no op.
    for (const id of ids) write.run(id, state, now)
    enqueueOutboxOps(
      index,
      ids.flatMap((id) => stateChangeOps(id, before.get(id) ?? 'active', state)),
    )
  })
}

export const setRecordingState = (index: WritableIndex, sourceId: string, state: RecordingState) =>
  setRecordingStates(index, [sourceId], state)

/** Makes recordings active again. Their tombstones stay: see `clearDeletedNamesBySourceIds`. */
export function clearRecordingStates(index: WritableIndex, sourceIds: readonly string[]) {
  if (!sourceIds.length) return
  withTransaction(index, () => {
    const before = getRecordingStates(index, sourceIds)
    // `before` holds only ids that have a row: of 1000 ids with two trashed among them, two are
    // passed on here.
    changeByIds(index, 'DELETE FROM recording_state WHERE source_id IN ($ids)', before.keys())
    // Goes through all the ids given, but one without a row counts as active before and after, and
    // yields no op.
    enqueueOutboxOps(
      index,
      [...new Set(sourceIds)].flatMap((id) => stateChangeOps(id, before.get(id) ?? 'active', 'active')),
    )
  })
}

export const clearRecordingState = (index: WritableIndex, sourceId: string) =>
  clearRecordingStates(index, [sourceId])

/**
 * Active can't be asked for, since it has no rows to find.
 */
const idsInState = (index: ReadableIndex, state: RecordingState) =>
  new Set(
    index
      .prepare<[string], string>('SELECT source_id FROM recording_state WHERE state = ?')
      .pluck()
      .all(state),
  )

export const listDeletedSourceIds = (index: ReadableIndex) => idsInState(index, 'deleted')
export const listTrashedSourceIds = (index: ReadableIndex) => idsInState(index, 'trashed')
