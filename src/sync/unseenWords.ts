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
  const isKnown = ({ deviceId, id }: SyncOp) => deviceId === selfDeviceId || isRead(id)
  return inOrder(ops.filter(isUsersEdit)).flatMap((op, at, edits) => {
    const next = edits[at + 1]
    if (isKnown(op) || !textOf(op).trim()) return []
    // A Mac that was set up from this one's copy tells all of its library anew, each edit with its old time.
    const isSame = (edit: SyncOp) => edit.timestamp === op.timestamp && textOf(edit) === textOf(op)
    if (edits.some((edit) => isSame(edit) && isKnown(edit))) return []
    if (next && next.deviceId !== selfDeviceId) return []
    return [{ op, givesWay: next !== undefined || owesEdit }]
  })
}

/**
 * Whether the next words may come from somebody who didn't see those typed here. No device tells, but half or more of what
 * was typed last is missing then.
 */
export function mayBeUnseen(text: string, next: string, ops: Ops, selfDeviceId: string | null) {
  // The device that told the same words keeps them itself.
  if (ops.some((op) => op.deviceId !== selfDeviceId && textOf(op) === text)) return false
  const left = new Set(linesOf(text).filter((line) => line.trim()))
  let typedLast: string[] = []
  for (const op of inOrder(ops.filter(({ type }) => type === 'transcript.set'))) {
    const isOwn = op.deviceId === selfDeviceId && isUsersEdit(op)
    const lines = linesOf(textOf(op)).filter((line) => left.delete(line))
    if (isOwn && lines.length) typedLast = lines
  }
  const nextLines = linesOf(next)
  const missing = typedLast.filter((line) => !nextLines.includes(line))
  return missing.length > 0 && missing.length * 2 >= typedLast.length
}
