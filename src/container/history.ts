import { addToList } from '../shared/addToList.ts'
import { compareStamps, type OpStamp, type SyncOp, stampLess, stampOf } from '../shared/syncOp.ts'

/** A deletion, or its end. */
export interface LifecycleEvent {
  stamp: OpStamp
  isDelete: boolean
}

/** In the order in which the recordings are first spoken of. */
export function opsByRecording(ops: Iterable<SyncOp>) {
  const lists = new Map<string, SyncOp[]>()
  for (const op of ops) addToList(lists, op.sourceId, op)
  return lists
}

const isDeletion = ({ type, payload }: SyncOp) => type === 'state.set' && payload.state === 'deleted'
const isLifecycleOp = (op: SyncOp) => isDeletion(op) || op.type === 'state.resurrect'

/** One recording's deletions and their ends by all devices, the earliest first. */
export const lifecycleOf = (ops: readonly SyncOp[]): LifecycleEvent[] =>
  ops
    .filter(isLifecycleOp)
    .map((op) => ({ stamp: stampOf(op), isDelete: isDeletion(op) }))
    .sort((a, b) => compareStamps(a.stamp, b.stamp))

/** Whether a moment lies in a deletion that nothing has ended since: what was done then waits for a resurrect. */
export function isDeletedAt(stamp: OpStamp, lifecycle: readonly LifecycleEvent[]) {
  if (lifecycle.some((event) => !event.isDelete && stampLess(stamp, event.stamp))) return false
  return lifecycle.findLast((event) => compareStamps(event.stamp, stamp) <= 0)?.isDelete ?? false
}

/** Whether a deletion keeps an op from counting. It can't hide its own end, nor facts of the recording itself. */
export const isHiddenByDeletion = (op: SyncOp, lifecycle: readonly LifecycleEvent[]) =>
  !isLifecycleOp(op) &&
  op.type !== 'source.set' &&
  op.type !== 'recording.created' &&
  isDeletedAt(stampOf(op), lifecycle)

/** A create that describes the recording beats one that only says it exists; the first of its kind counts. */
export function creationOutranks(a: SyncOp, b: SyncOp) {
  const describes = (op: SyncOp) => typeof op.payload.recordedAt === 'string'
  return describes(a) === describes(b) ? stampLess(stampOf(a), stampOf(b)) : describes(a)
}

/** The create that tells the facts of a recording. */
export const winningCreation = (ops: readonly SyncOp[]) =>
  ops
    .filter(({ type }) => type === 'recording.created')
    .reduce<SyncOp | null>((best, op) => (best && !creationOutranks(op, best) ? best : op), null)

/** When the user last withdrew their own titles or words; while it's deleted, a recording takes no such word. */
export const latestRevert = (
  ops: readonly SyncOp[],
  type: 'title.revert' | 'transcript.revert',
  lifecycle: readonly LifecycleEvent[],
) =>
  ops
    .filter((op) => op.type === type)
    .map(stampOf)
    .filter((stamp) => !isDeletedAt(stamp, lifecycle))
    .sort(compareStamps)
    .at(-1)
