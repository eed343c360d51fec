import type { SyncPayloads } from '../shared/syncOp.ts'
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
