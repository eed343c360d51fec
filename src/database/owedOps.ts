import type { OutboxOp, SyncPayloads } from '../shared/syncOp.ts'
import type { ReadableIndex } from './access.ts'

export type OwesOp = (sourceId: string, ...types: (keyof SyncPayloads)[]) => boolean

/**
 * Answers whether a change of one of these kinds has yet to be published. Until it is, what the devices agree on is older than
 * what this Mac holds.
 */
export function readOwedOps(index: ReadableIndex): OwesOp {
  const rows = index.prepare<[], [string, string]>('SELECT DISTINCT type, source_id FROM sync_outbox').raw()
  const owed = new Set(rows.all().map(([type, sourceId]) => `${type} ${sourceId}`))
  return (sourceId, ...types) => types.some((type) => owed.has(`${type} ${sourceId}`))
}

/** What an op is about: one tag, or one of the other things that are known of a recording. */
const subjectOf = (sourceId: string, type: string, tag: unknown) =>
  [type.split('.')[0], sourceId, String(tag ?? '').toLowerCase()].join(' ')

/** Answers when the last change that has yet to be published was made to what an op is about; undefined if there's none. */
export function readWaitingTimes(index: ReadableIndex) {
  const rows = index
    .prepare<[], [string, string, string | null, string]>(
      `SELECT source_id, type, CASE WHEN type LIKE 'tag.%' THEN payload_json ->> 'tag' END,
         coalesce(published_at, created_at)
       FROM sync_outbox ORDER BY id`,
    )
    .raw()
  const times = new Map(
    rows.all().map(([sourceId, type, tag, time]) => [subjectOf(sourceId, type, tag), time]),
  )
  return ({ sourceId, type, payload }: OutboxOp) =>
    times.get(subjectOf(sourceId, type, 'tag' in payload ? payload.tag : null))
}
