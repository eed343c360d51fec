import type { OpStamp, SyncOp } from '../shared/syncOp.ts'
import { outranks } from './merge.ts'
import { type MergedRecording, newMergedRecording, REGISTER_NAMES } from './merged.ts'

type Written = { stamp: OpStamp | null; rank?: 0 | 1 }

function isHigher(old: Written, now: Written | undefined) {
  if (!old.stamp) return false
  const { rank = 0 } = old
  return !now?.stamp || outranks({ stamp: old.stamp, rank }, { stamp: now.stamp, rank: now.rank ?? 0 })
}

/** A create that describes the recording never gives way to one that only says it exists. */
const knowsMore = (old: MergedRecording, now: MergedRecording) =>
  (old.hasCreated && !now.hasCreated) || (old.recordedAt !== null && now.recordedAt === null)

type IsUnread = (stamp: OpStamp | null) => boolean

function keepKnownOf(old: MergedRecording, now: MergedRecording, isUnread: IsUnread): MergedRecording {
  const stands = (written: Written, by: Written | undefined) =>
    isHigher(written, by) && isUnread(written.stamp)
  const registers = REGISTER_NAMES.map((name) => [name, (stands(old[name], now[name]) ? old : now)[name]])
  return {
    ...(knowsMore(old, now) ? old : now),
    ...Object.fromEntries(registers),
    tags: new Map([...now.tags, ...[...old.tags].filter(([key, tag]) => stands(tag, now.tags.get(key)))]),
  }
}

/**
 * iCloud may take back a piece of a log that was read before. What its ops said stands until it returns: without them an older
 * edit would take the place of a newer one, and recordings would vanish. `ops` are all that could be read now.
 */
export function keepKnown(
  merged: ReadonlyMap<string, MergedRecording>,
  before: ReadonlyMap<string, MergedRecording>,
  ops: readonly SyncOp[],
): ReadonlyMap<string, MergedRecording> {
  let read: Set<string> | undefined
  const isUnread: IsUnread = (stamp) => {
    read ??= new Set(ops.map(({ deviceId, seq }) => `${deviceId}:${seq}`))
    return stamp !== null && !read.has(`${stamp.deviceId}:${stamp.seq}`)
  }
  const known = new Map(merged)
  for (const [id, old] of before) {
    known.set(id, keepKnownOf(old, merged.get(id) ?? newMergedRecording(id), isUnread))
  }
  return known
}
