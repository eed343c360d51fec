import type { ReadableIndex, WritableIndex } from './access.ts'

/** Somebody asked for a take to be processed next: another device, or whoever has just recorded it here. */
export interface ProcessingRequest {
  sourceId: string
  /** ISO-8601 in UTC. */
  requestedAt: string
  /** A sync device's id, or `record-a-take`. */
  requestedBy: string
}

export interface StoredRequest extends ProcessingRequest {
  honouredAt: string | null
  ignoredReason: IgnoredReason | null
}

/** The take belongs to the phone, or isn't in this Mac's library. */
export type IgnoredReason = 'not_owned' | 'unknown'

const OPEN = 'honoured_at IS NULL AND ignored_reason IS NULL'
const OLDEST_FIRST = 'ORDER BY requested_at, source_id'

const SELECT_REQUESTS = `
  SELECT source_id AS sourceId, requested_at AS requestedAt, requested_by AS requestedBy,
    honoured_at AS honouredAt, ignored_reason AS ignoredReason
  FROM processing_requests`

/**
 * True when the request is open now because of this call. The file of a request stays where it lies, and is read again in
 * every pass: only a later one opens a settled request anew.
 */
export const recordProcessingRequest = (index: WritableIndex, request: ProcessingRequest) =>
  index
    .prepare(
      `INSERT INTO processing_requests (source_id, requested_at, requested_by)
       VALUES (@sourceId, @requestedAt, @requestedBy)
       ON CONFLICT (source_id) DO UPDATE SET
         requested_at = excluded.requested_at, requested_by = excluded.requested_by,
         honoured_at = NULL, ignored_reason = NULL
       WHERE excluded.requested_at > processing_requests.requested_at`,
    )
    .run(request).changes > 0

export const getProcessingRequest = (index: ReadableIndex, sourceId: string) =>
  index.prepare<[string], StoredRequest>(`${SELECT_REQUESTS} WHERE source_id = ?`).get(sourceId) ?? null

export const listOpenProcessingRequests = (index: ReadableIndex) =>
  index.prepare<[], StoredRequest>(`${SELECT_REQUESTS} WHERE ${OPEN} ${OLDEST_FIRST}`).all()

const idsWhere = (index: ReadableIndex, condition: string) =>
  index
    .prepare<[], string>(`SELECT source_id FROM processing_requests WHERE ${condition} ${OLDEST_FIRST}`)
    .pluck()
    .all()

export const openProcessingRequestIds = (index: ReadableIndex) => idsWhere(index, OPEN)

/** A take that is processed may still owe its sound to whoever asked. */
export const listRequestedSourceIdsForSupply = (index: ReadableIndex) =>
  idsWhere(index, 'ignored_reason IS NULL')

export function markProcessingRequestHonoured(
  index: WritableIndex,
  sourceId: string,
  at = new Date().toISOString(),
) {
  index
    .prepare('UPDATE processing_requests SET honoured_at = ? WHERE source_id = ? AND honoured_at IS NULL')
    .run(at, sourceId)
}

export function markProcessingRequestIgnored(index: WritableIndex, sourceId: string, reason: IgnoredReason) {
  index
    .prepare('UPDATE processing_requests SET ignored_reason = ? WHERE source_id = ? AND honoured_at IS NULL')
    .run(reason, sourceId)
}
