import { join } from 'node:path'
import type { MonotonicClock } from '../container/clock.ts'
import { ContainerPaths } from '../container/paths.ts'
import { ContainerWriter } from '../container/writer.ts'
import type { WritableIndex } from '../database/access.ts'
import {
  countOutboxOps,
  dateOutboxOps,
  deleteOutboxOps,
  listClaimedOutboxOps,
  listOutboxOps,
  markOutboxOpsPublished,
  settlePublishedOutboxOps,
} from '../database/outbox.ts'
import { withTransaction } from '../database/transaction.ts'
import { logger } from '../diagnostics/logger.ts'
import { replaceFile } from '../filesystem/jsonFile.ts'
import { serializeChunk } from '../shared/syncChunk.ts'
import { isSyncTimestamp, PAYLOAD_TIMESTAMP_FIELDS, type SyncOp } from '../shared/syncOp.ts'
import { readOwnLogEnd, readOwnLogThroughSeq, rememberLogEnd, writeDeviceInfo } from './ownLog.ts'
import { memoryOf } from './rememberedOps.ts'

/** A whole library that is announced crosses over in several passes. */
const OPS_PER_PUBLISH = 500

export interface PublishResult {
  published: number
  /** Ops of an earlier publish that was cut off after they had reached the log … */
  confirmed: number
  /** … and before. */
  requeued: number
  throughSeq: number
  /** From the container's root. */
  chunk: string | null
}

function strictDate(value: unknown) {
  const date = new Date(String(value))
  const text = Number.isNaN(date.getTime()) ? '' : date.toISOString()
  return isSyncTimestamp(text) ? text : null
}

/** For one odd date, the phone refuses the op, and this Mac could no longer read the end of its own log. */
function withStrictDates(payload: SyncOp['payload']) {
  const dated = PAYLOAD_TIMESTAMP_FIELDS.filter((key) => key in payload)
  return { ...payload, ...Object.fromEntries(dated.map((key) => [key, strictDate(payload[key])])) }
}

const contentOf = ({ seq, type, sourceId, payload }: Pick<SyncOp, 'seq' | 'type' | 'sourceId' | 'payload'>) =>
  JSON.stringify([seq, type, sourceId, payload])

/**
 * Puts what the outbox owes into this Mac's log. Claim, chunk, device record, removal: each is done before the next, so that
 * the next publish can tell what became of one that was cut off anywhere. Call it while holding the publisher's lock.
 */
export function publishOutbox({
  root,
  deviceId,
  index,
  clock,
  limit = OPS_PER_PUBLISH,
}: {
  root: string
  deviceId: string
  index: WritableIndex
  clock: Pick<MonotonicClock, 'stampsFor' | 'observe'>
  limit?: number
}): PublishResult {
  if (countOutboxOps(index) === 0) {
    const throughSeq = readOwnLogThroughSeq(root, deviceId)
    rememberLogEnd(throughSeq)
    return { published: 0, confirmed: 0, requeued: 0, throughSeq, chunk: null }
  }

  const paths = new ContainerPaths(root)
  const claimed = listClaimedOutboxOps(index).map((row) => ({
    ...row,
    seq: row.publishedSeq ?? 0,
    payload: withStrictDates(row.payload),
  }))
  const log = readOwnLogEnd(root, deviceId, claimed[0]?.seq)
  // Other home folders of this Mac have clocks of their own.
  for (const { timestamp } of log.ops) clock.observe(timestamp)
  // Another of them may have used the number since, so only the same op counts.
  const logged = new Set(log.ops.map(contentOf))
  const arrived = claimed.filter((row) => logged.has(contentOf(row)))
  if (arrived.length) writeDeviceInfo(root, deviceId, log.throughSeq)
  const settled = settlePublishedOutboxOps(
    index,
    arrived.map(({ id }) => id),
  )

  dateOutboxOps(index, clock)
  const firstSeq = log.throughSeq + 1
  // In one step: what a save or an undo takes back in between would be told all the same.
  const owed = withTransaction(index, () => {
    // What was queued since has no time yet, and waits for the next publish.
    const dated = listOutboxOps(index, limit).flatMap(({ publishedAt, ...row }) =>
      publishedAt === null ? [] : [{ ...row, timestamp: publishedAt }],
    )
    markOutboxOpsPublished(
      index,
      dated.map(({ id }, at) => ({ id, seq: firstSeq + at })),
    )
    return dated
  })
  if (!owed.length) return { ...settled, published: 0, throughSeq: log.throughSeq, chunk: null }
  const ops = owed.map(({ timestamp, type, sourceId, payload }, at): SyncOp => {
    const seq = firstSeq + at
    return {
      id: `${deviceId}:${seq}`,
      deviceId,
      seq,
      timestamp,
      type,
      sourceId,
      payload: withStrictDates(payload),
    }
  })
  const throughSeq = log.throughSeq + ops.length
  const chunk = paths.relativeFromRoot(paths.deviceOpChunk(deviceId, firstSeq))
  const text = serializeChunk(ops)
  new ContainerWriter(root, deviceId).writeFile(chunk, text)
  // At once: nothing else tells that these numbers are taken, should the folder be emptied …
  rememberLogEnd(throughSeq)
  // … which may be before this pass has read it.
  replaceFile(join(memoryOf(root), chunk), text)
  writeDeviceInfo(root, deviceId, throughSeq)
  deleteOutboxOps(
    index,
    owed.map(({ id }) => id),
  )
  logger.info('sync.published', { deviceId, ops: ops.length, firstSeq, throughSeq, ...settled, chunk })
  return { ...settled, published: ops.length, throughSeq, chunk }
}
