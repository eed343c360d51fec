import { writeRank } from '../container/merge.ts'
import { linesOf } from '../shared/linesOf.ts'
import { compareStamps, type SyncOp, stampOf } from '../shared/syncOp.ts'
import { textOr } from '../shared/textOr.ts'

// Users may write on several devices before these hear of each other. Only one of the texts stays.

type Ops = readonly SyncOp[]

const textOf = ({ payload }: SyncOp) => textOr(payload.text, '')

/** The user wrote or cleared words, or took their own back. */
export const isUsersEdit = (op: SyncOp) =>
  op.type === 'transcript.revert' || (op.type === 'transcript.set' && writeRank(op) === 1)

/**
 * Extends a rule to the same edit in another log: a Mac that was set up from another one's copy tells all of its library anew,
 * each edit with its old time.
 */
function inAnyLog(ops: Ops, holds: (op: SyncOp) => boolean) {
  const editOf = (op: SyncOp) => `${op.timestamp} ${textOf(op)}`
  const edits = new Set(ops.filter(holds).map(editOf))
  return (op: SyncOp) => edits.has(editOf(op))
}

const inOrder = (ops: Ops) => ops.toSorted((a, b) => compareStamps(stampOf(a), stampOf(b)))

/**
 * The edits of other devices that no pass has brought here for the user to see, and that no other device's user has written over
 * since. `givesWay`: this Mac's user has, or will once it's told; `owesEdit` says so of the latest.
 */
export function unreadEdits(
  ops: Ops,
  isRead: (id: string) => boolean,
  { selfDeviceId, owesEdit }: { selfDeviceId: string | null; owesEdit: boolean },
) {
  const edits = inOrder(ops.filter(isUsersEdit))
  const isOwn = inAnyLog(edits, ({ deviceId }) => deviceId === selfDeviceId)
  const isSeen = inAnyLog(edits, ({ id }) => isRead(id))
  return edits.flatMap((op, at) => {
    const next = edits[at + 1]
    if (isOwn(op) || isSeen(op) || !textOf(op).trim()) return []
    if (next && !isOwn(next)) return []
    return [{ op, givesWay: next !== undefined || owesEdit }]
  })
}

/**
 * Whether the next words may come from somebody who didn't see those typed here. No device tells, but half or more of what
 * was typed last is missing then.
 */
export function mayBeUnseen(text: string, next: string, ops: Ops, selfDeviceId: string | null) {
  const isOwn = inAnyLog(ops, ({ deviceId }) => deviceId === selfDeviceId)
  // The device that told the same words keeps them itself.
  if (ops.some((op) => !isOwn(op) && textOf(op) === text)) return false
  const left = new Set(linesOf(text).filter((line) => line.trim()))
  let typedLast: string[] = []
  for (const op of inOrder(ops.filter(({ type }) => type === 'transcript.set'))) {
    const lines = linesOf(textOf(op)).filter((line) => left.delete(line))
    if (isOwn(op) && isUsersEdit(op) && lines.length) typedLast = lines
  }
  const nextLines = linesOf(next)
  const missing = typedLast.filter((line) => !nextLines.includes(line))
  return missing.length > 0 && missing.length * 2 >= typedLast.length
}
