import type { SyncOp } from '../src/shared/syncOp.ts'
import type { Agreed } from './agreed.ts'

const inOrder = (a: SyncOp, b: SyncOp) =>
  a.timestamp.localeCompare(b.timestamp, 'en') ||
  (a.deviceId < b.deviceId ? -1 : Number(a.deviceId > b.deviceId)) ||
  a.seq - b.seq

const isDeletion = ({ type, payload }: SyncOp) => type === 'state.set' && payload.state === 'deleted'
const isReturn = ({ type }: SyncOp) => type === 'state.resurrect'

/** Nothing that was done to a recording after its deletion counts, unless it's brought back one day. */
function whatCounts(ops: readonly SyncOp[]) {
  const back = ops.findLastIndex(isReturn)
  const gone = ops.findIndex((op, at) => at > back && isDeletion(op))
  return gone === -1 ? ops : ops.slice(0, gone + 1)
}

/** The user's latest since they last took theirs back, else the latest of a machine. */
function latestText(ops: readonly SyncOp[], field: 'title' | 'transcript', isUsers: (op: SyncOp) => boolean) {
  const since = ops.findLastIndex(({ type }) => type === `${field}.revert`)
  const writes = ops.map((op, at) => ({ op, at })).filter(({ op }) => op.type === `${field}.set`)
  const users = writes.findLast(({ op, at }) => at > since && isUsers(op))
  return (users ?? writes.findLast(({ op }) => !isUsers(op)))?.op.payload
}

function agreedOn(ops: readonly SyncOp[]): Agreed {
  const latest = (type: string) => ops.findLast((op) => op.type === type)?.payload
  const lastState = ops.findLast((op) => op.type === 'state.set' || isReturn(op))
  const tags = new Map(
    ops.flatMap(({ type, payload }) =>
      type === 'tag.add' || type === 'tag.remove'
        ? [[String(payload.tag).toLowerCase(), type === 'tag.add'] as const]
        : [],
    ),
  )
  const title = latestText(ops, 'title', ({ payload }) => payload.titleSource === 'user')
  const words = latestText(ops, 'transcript', ({ payload }) => payload.userEdited === true)
  return {
    state: String(lastState?.payload.state ?? 'active'),
    title: title ? String(title.title) : null,
    words: words?.text ? String(words.text) : null,
    tags: [...tags].flatMap(([tag, isOn]) => (isOn ? [tag] : [])).sort(),
    note: String(latest('note.set')?.note ?? ''),
    reviewed: latest('reviewed.set')?.reviewed === true,
  }
}

/**
 * What a device makes of everybody's logs. It shares no code with the app's own merge, so that the two can be held against
 * each other.
 */
export function mergeAnew(all: Iterable<SyncOp>) {
  const ops = Array.from(all).sort(inOrder)
  const created = new Set(ops.filter(({ type }) => type === 'recording.created').map((op) => op.sourceId))
  return new Map(
    Array.from(created, (id) => [id, agreedOn(whatCounts(ops.filter((op) => op.sourceId === id)))] as const),
  )
}
