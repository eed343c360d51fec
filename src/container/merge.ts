import { type OpStamp, type SyncOp, stampGreater, stampLess, stampOf } from '../shared/syncOp.ts'
import { isHiddenByDeletion, latestRevert, lifecycleOf, opsByRecording, winningCreation } from './history.ts'
import {
  type LWWRegister,
  type MergedRecording,
  newMergedRecording,
  type TagRegister,
} from './mergedRecording.ts'
import { creationFacts, writtenTag, writtenValues } from './writtenValues.ts'

/** No machine's title or words replace the user's, however late they come. */
export const writeRank = ({ type, payload }: SyncOp): 0 | 1 =>
  (type === 'title.set' && payload.titleSource === 'user') ||
  (type === 'transcript.set' && payload.userEdited === true)
    ? 1
    : 0

type Write = LWWRegister<unknown> & { stamp: OpStamp }

/** Rank and stamp order all writes alike on every device, so they may come in any order and more than once. */
const outranks = (write: Write, other: Write) =>
  write.rank === other.rank ? stampGreater(write.stamp, other.stamp) : write.rank > other.rank

/** The ops that count for one recording. */
function effectiveOps(ops: readonly SyncOp[]) {
  const lifecycle = lifecycleOf(ops)
  const withdrawnUntil = new Map([
    ['title.set', latestRevert(ops, 'title.revert', lifecycle)],
    ['transcript.set', latestRevert(ops, 'transcript.revert', lifecycle)],
  ])
  return ops.filter((op) => {
    if (isHiddenByDeletion(op, lifecycle)) return false
    const revert = writeRank(op) === 1 && withdrawnUntil.get(op.type)
    return !revert || !stampLess(stampOf(op), revert)
  })
}

function mergeRecording(sourceId: string, ops: readonly SyncOp[]): MergedRecording {
  const registers = new Map<string, Write>()
  const tags = new Map<string, TagRegister>()
  for (const op of effectiveOps(ops)) {
    const stamp = stampOf(op)
    for (const [name, value] of Object.entries(writtenValues(op))) {
      const write = { value, stamp, rank: writeRank(op) }
      const existing = registers.get(name)
      if (!existing || outranks(write, existing)) registers.set(name, write)
    }
    const tag = writtenTag(op)
    if (!tag) continue
    const key = tag.displayName.toLowerCase()
    const existing = tags.get(key)
    if (!existing || stampGreater(stamp, existing.stamp)) tags.set(key, { ...tag, stamp })
  }
  const creation = winningCreation(ops)
  return {
    ...newMergedRecording(sourceId),
    ...(creation && creationFacts(creation)),
    ...Object.fromEntries(registers),
    // The order in which the ops came must not show anywhere.
    tags: new Map([...tags].sort(([a], [b]) => (a < b ? -1 : 1))),
  }
}

/**
 * Every recording that the ops speak of, as all devices together know it. It depends on the ops alone, not on their
 * order or on how often each is there: that is how devices agree that never talk to each other.
 */
export const merge = (ops: Iterable<SyncOp>): Map<string, MergedRecording> =>
  new Map(Array.from(opsByRecording(ops), ([id, own]) => [id, mergeRecording(id, own)]))

export const mergeSorted = (ops: Iterable<SyncOp>) =>
  [...merge(ops).values()].sort((a, b) => (a.sourceId < b.sourceId ? -1 : 1))
