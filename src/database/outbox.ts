import { isWordsOnlyId } from '../shared/sourceIds.ts'
import type { OutboxOp } from '../shared/syncOp.ts'
import type { ReadableIndex, WritableIndex } from './access.ts'
import { changeByIds } from './byIds.ts'
import { withTransaction } from './transaction.ts'

/** A queued op. It's claimed once it has the number it will carry in this Mac's log, and goes when that log holds it. */
export interface OutboxRow {
  id: number
  sourceId: string
  type: string
  payload: Record<string, unknown>
  createdAt: string
  publishedSeq: number | null
  /** The time that it will carry there. */
  publishedAt: string | null
}

/**
 * The number of an op, or of the first that gave way to it before anybody was told. That one stands in the waiting payload,
 * and goes to nobody. In an index that was brought together from others, it may be of another one.
 */
const FIRST_NUMBER = "min(id, coalesce(payload_json ->> 'insteadOf', id))"

let emitting = true

export const isOutboxEmitting = () => emitting

/**
 * Runs work that applies what peers told us, so that nothing of it is sent back to them. The switch covers the whole
 * process: work that waits would silence the user's own changes made meanwhile.
 */
export function withoutOutboxEmission<T>(work: () => T extends PromiseLike<unknown> ? never : T): T {
  const before = emitting
  emitting = false
  try {
    return work()
  } finally {
    emitting = before
  }
}

/**
 * Queues changes for the phone; the next sync pass writes them into the shared folder. Call it in the transaction that
 * stores them, so that both happen or neither. What is old news carries the time that's given for it.
 */
export function enqueueOutboxOps(
  index: WritableIndex,
  ops: readonly OutboxOp[],
  publishedAt: string | null = null,
) {
  const owed = ops.filter((op) => !isWordsOnlyId(op.sourceId))
  if (!emitting || !owed.length) return
  const now = new Date().toISOString()
  const insert = index.prepare(
    'INSERT INTO sync_outbox (source_id, type, payload_json, created_at, published_at) VALUES (?, ?, ?, ?, ?)',
  )
  for (const { sourceId, type, payload } of owed)
    insert.run(sourceId, type, JSON.stringify(payload), now, publishedAt)
}

/**
 * Queues a recording's words. They're saved again and again while somebody types, so those that still wait give way: the
 * user's to the user's, a machine's to a machine's. What a publish has in hand stays: it may have reached the log.
 */
export function enqueueWords(index: WritableIndex, op: OutboxOp<'transcript.set'>) {
  if (!emitting) return
  const { sourceId, type, payload } = op
  const dropped = index
    .prepare<[string, string, number], number>(
      `DELETE FROM sync_outbox
        WHERE source_id = ? AND type = ? AND published_seq IS NULL AND payload_json ->> 'userEdited' = ?
        RETURNING ${FIRST_NUMBER}`,
    )
    .pluck()
    .all(sourceId, type, Number(payload.userEdited))
  const insteadOf = dropped.length ? { insteadOf: Math.min(...dropped) } : {}
  enqueueOutboxOps(index, [{ ...op, payload: { ...payload, ...insteadOf } }])
}

export const countOutboxOps = (index: ReadableIndex) =>
  index.prepare<[], number>('SELECT count(*) FROM sync_outbox').pluck().get() ?? 0

function outboxRows(index: ReadableIndex, condition: string, limit = -1): OutboxRow[] {
  const rows = index
    .prepare<[number], Omit<OutboxRow, 'payload'> & { payloadJson: string }>(
      `SELECT id, source_id AS sourceId, type, payload_json AS payloadJson, created_at AS createdAt,
         published_seq AS publishedSeq, published_at AS publishedAt
       FROM sync_outbox WHERE ${condition} ORDER BY id LIMIT ?`,
    )
    .all(limit)
  return rows.map(({ payloadJson, ...row }) => {
    const { insteadOf: _, ...payload } = JSON.parse(payloadJson)
    return { ...row, payload }
  })
}

/** The queue, oldest first. */
export const listOutboxOps = (index: ReadableIndex, limit?: number) => outboxRows(index, 'true', limit)

/** What a publish that was cut off has left behind. */
export const listClaimedOutboxOps = (index: ReadableIndex) => outboxRows(index, 'published_seq IS NOT NULL')

/** Clears up after a publish that was cut off: claimed ops that reached the log are done, the others are owed again. */
export const settlePublishedOutboxOps = (index: WritableIndex, publishedIds: readonly number[]) =>
  withTransaction(index, () => ({
    confirmed: deleteOutboxOps(index, publishedIds),
    requeued: index
      .prepare('UPDATE sync_outbox SET published_seq = NULL WHERE published_seq IS NOT NULL')
      .run().changes,
  }))

export function markOutboxOpsPublished(
  index: WritableIndex,
  assignments: readonly { id: number; seq: number }[],
) {
  if (!assignments.length) return
  withTransaction(index, () => {
    const claim = index.prepare('UPDATE sync_outbox SET published_seq = ? WHERE id = ?')
    for (const { id, seq } of assignments) claim.run(seq, id)
  })
}

/**
 * Settles what time each waiting op will carry. Called before anything that other devices told is seen: an op that waited
 * any longer would count as later than all of it.
 */
export function dateOutboxOps(
  index: WritableIndex,
  clock: { stampsFor: (times: readonly number[]) => readonly string[] },
) {
  const undated = index
    .prepare<[], Pick<OutboxRow, 'id' | 'createdAt'>>(
      'SELECT id, created_at AS createdAt FROM sync_outbox WHERE published_at IS NULL ORDER BY id',
    )
    .all()
  if (!undated.length) return
  const stamps = clock.stampsFor(undated.map(({ createdAt }) => Date.parse(createdAt)))
  withTransaction(index, () => {
    const date = index.prepare('UPDATE sync_outbox SET published_at = ? WHERE id = ?')
    for (const [at, { id }] of undated.entries()) date.run(stamps[at], id)
  })
}

export const deleteOutboxOps = (index: WritableIndex, ids: Iterable<number>) =>
  changeByIds(index, 'DELETE FROM sync_outbox WHERE id IN ($ids)', ids)

/** Takes back what nobody has been told yet. What a publish has in hand stays: it may have reached the log. */
export function dropOutboxOps(index: WritableIndex, sourceId: string, type: OutboxOp['type']) {
  index
    .prepare('DELETE FROM sync_outbox WHERE source_id = ? AND type = ? AND published_seq IS NULL')
    .run(sourceId, type)
}

/** The number of the latest op, whatever became of it. */
export const lastOpNumber = (index: ReadableIndex) =>
  index.prepare<[], number>("SELECT seq FROM sqlite_sequence WHERE name = 'sync_outbox'").pluck().get() ?? 0

/**
 * Takes back the change that came next after that op, with all later ones of its kind. False once somebody may have been
 * told of the first.
 */
export const dropOpsAfter = (
  index: WritableIndex,
  lastOp: number,
  sourceId: string,
  type: OutboxOp['type'],
) =>
  index
    .prepare(
      `DELETE FROM sync_outbox
        WHERE source_id = @sourceId AND type = @type AND id > @lastOp AND EXISTS (
          SELECT 1 FROM sync_outbox
           WHERE source_id = @sourceId AND type = @type AND published_seq IS NULL
             AND id > @lastOp AND ${FIRST_NUMBER} <= @lastOp + 1)`,
    )
    .run({ lastOp, sourceId, type }).changes > 0

interface PublishMarks {
  backfilledAt: string | null
  backfilledOps: number
  transcriptsBackfilledAt: string | null
}

const publishMarks = (index: ReadableIndex) =>
  index
    .prepare<[], PublishMarks>(
      `SELECT backfilled_at AS backfilledAt, backfilled_ops AS backfilledOps,
         transcripts_backfilled_at AS transcriptsBackfilledAt
       FROM sync_publish_state WHERE id = 1`,
    )
    .get()

/** When this Mac first told the phone of its library, and with how many ops. */
export function readPublishState(index: ReadableIndex) {
  const { backfilledAt = null, backfilledOps = 0 } = publishMarks(index) ?? {}
  return { backfilledAt, backfilledOps }
}

export function markBackfilled(index: WritableIndex, ops: number) {
  index
    .prepare(
      `INSERT INTO sync_publish_state (id, backfilled_at, backfilled_ops) VALUES (1, ?, ?)
       ON CONFLICT (id) DO UPDATE SET backfilled_at = excluded.backfilled_at, backfilled_ops = excluded.backfilled_ops`,
    )
    .run(new Date().toISOString(), ops)
}

export const transcriptsBackfilled = (index: ReadableIndex) =>
  Boolean(publishMarks(index)?.transcriptsBackfilledAt)

export function markTranscriptsBackfilled(index: WritableIndex) {
  index
    .prepare(
      `INSERT INTO sync_publish_state (id, transcripts_backfilled_at) VALUES (1, ?)
       ON CONFLICT (id) DO UPDATE SET transcripts_backfilled_at = excluded.transcripts_backfilled_at`,
    )
    .run(new Date().toISOString())
}

/** The recordings the phone has heard of from this Mac. */
export const listAnnouncedSourceIds = (index: ReadableIndex) =>
  new Set(index.prepare<[], string>('SELECT source_id FROM sync_announced').pluck().all())

export function markAnnounced(index: WritableIndex, sourceIds: readonly string[]) {
  if (!sourceIds.length) return
  const now = new Date().toISOString()
  withTransaction(index, () => {
    const announce = index.prepare(
      'INSERT OR IGNORE INTO sync_announced (source_id, announced_at) VALUES (?, ?)',
    )
    for (const id of sourceIds) announce.run(id, now)
  })
}

/** For an index that another Mac told of: to the phone, this one is yet to say anything. */
export function forgetWhatWasTold(index: WritableIndex) {
  index.exec('DELETE FROM sync_announced')
  // Their numbers are of the other one's log.
  settlePublishedOutboxOps(index, [])
}

/** Has these recordings announced to the phone again. */
export const forgetAnnounced = (index: WritableIndex, sourceIds: Iterable<string>) =>
  changeByIds(index, 'DELETE FROM sync_announced WHERE source_id IN ($ids)', sourceIds)
