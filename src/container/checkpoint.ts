import { compareStamps, type SyncOp, stampLess, stampOf } from '../shared/syncOp.ts'
import {
  isHiddenByDeletion,
  type LifecycleEvent,
  lifecycleOf,
  opsByRecording,
  winningCreation,
} from './history.ts'
import { writeRank } from './merge.ts'
import { writtenTag } from './writtenValues.ts'

/** Of the machines' writes under one key only the last can ever count. */
function fieldKey(op: SyncOp) {
  const isTag = op.type === 'tag.add' || op.type === 'tag.remove'
  return isTag ? `tag:${writtenTag(op)?.displayName.toLowerCase() ?? ''}` : op.type
}

/** A later revert or deletion can still change which of the user's titles and words counts, so all of them stay. */
const isByUser = (op: SyncOp) =>
  op.type === 'title.revert' || op.type === 'transcript.revert' || writeRank(op) === 1

function reduceRecord(
  ops: readonly SyncOp[],
  lifecycle: readonly LifecycleEvent[],
  { dropShadowedWrites }: CheckpointOptions,
) {
  const kept: SyncOp[] = []
  const last = new Map<string, SyncOp>()
  for (const op of ops) {
    if (op.type === 'recording.created') continue
    if (op.type === 'state.set' || op.type === 'state.resurrect') {
      kept.push(op)
    } else if (isHiddenByDeletion(op, lifecycle)) {
      if (!dropShadowedWrites) kept.push(op)
    } else if (isByUser(op)) {
      kept.push(op)
    } else {
      const key = fieldKey(op)
      const before = last.get(key)
      if (!before || stampLess(stampOf(before), stampOf(op))) last.set(key, op)
    }
  }
  const creation = winningCreation(ops)
  return [...kept, ...last.values(), ...(creation ? [creation] : [])]
}

export interface CheckpointOptions {
  /** Makes it smaller, but what a deletion hides is then gone for good. */
  dropShadowedWrites?: boolean
}

const isInScope = (op: SyncOp, deviceId: string, throughSeq: number) =>
  op.deviceId === deviceId && op.seq <= throughSeq

/**
 * The beginning of one device's log, less what can't count any more, for a device that joins late. What is hidden by
 * a deletion is judged by the ops of all devices.
 */
export const buildCheckpoint = (
  ops: readonly SyncOp[],
  deviceId: string,
  throughSeq: number,
  options: CheckpointOptions = {},
) =>
  [...opsByRecording(ops).values()]
    .flatMap((own) =>
      reduceRecord(
        own.filter((op) => isInScope(op, deviceId, throughSeq)),
        lifecycleOf(own),
        options,
      ),
    )
    .sort((a, b) => compareStamps(stampOf(a), stampOf(b)))

/** All that a checkpoint leaves out. Merged with it, the two say the same as the whole. */
export const checkpointTail = (ops: readonly SyncOp[], deviceId: string, throughSeq: number) =>
  ops.filter((op) => !isInScope(op, deviceId, throughSeq))
