import type { MonotonicClock } from '../container/clock.ts'
import { readAgreed } from '../container/librarySnapshot.ts'
import type { WritableIndex } from '../database/access.ts'
import { enqueueOutboxOps, forgetAnnounced, listAnnouncedSourceIds } from '../database/outbox.ts'
import { readOwedOps, readWaitingTimes } from '../database/owedOps.ts'
import { withTransaction } from '../database/transaction.ts'
import { CONTAINER_LIBRARY_SNAPSHOT_PATH } from '../filesystem/paths.ts'
import { formatSyncTimestamp, type OutboxOp, type SyncOp } from '../shared/syncOp.ts'
import { agreedOps } from './agreedOps.ts'

/** The most of what is known of a recording. Its announcement tells them, too. */
const isTextOp = ({ type }: OutboxOp) => type === 'title.set' || type === 'transcript.set'

/**
 * Has everything told anew that this Mac had told and its log no longer holds: what it had changed at once, each thing with its
 * time, and its recordings with the next announcement.
 */
export function tellAgain(
  index: WritableIndex,
  deviceId: string,
  log: readonly SyncOp[],
  clock: Pick<MonotonicClock, 'observe'>,
) {
  const timeWaiting = readWaitingTimes(index)
  const owes = readOwedOps(index)
  const created = new Set(
    log.filter(({ type }) => type === 'recording.created').map(({ sourceId }) => sourceId),
  )
  const unheard = new Set(
    [...listAnnouncedSourceIds(index)].filter((id) => !created.has(id) && !owes(id, 'recording.created')),
  )
  const logged = new Set(log.map(({ sourceId, timestamp }) => `${sourceId} ${timestamp}`))
  const told = [...readAgreed(CONTAINER_LIBRARY_SNAPSHOT_PATH).values()]
    .flatMap(agreedOps)
    .filter(({ stamp }) => stamp.deviceId === deviceId)
    .map(({ op, stamp }) => ({ op, time: formatSyncTimestamp(new Date(stamp.timestampMs)) }))
  // What is changed from now on is later, also if the clock was once ahead.
  for (const { time } of told) clock.observe(time)
  const changes = told.filter(
    ({ op, time }) =>
      !logged.has(`${op.sourceId} ${time}`) &&
      !timeWaiting(op) &&
      !(unheard.has(op.sourceId) && isTextOp(op)),
  )
  withTransaction(index, () => {
    for (const { op, time } of changes) enqueueOutboxOps(index, [op], time)
    forgetAnnounced(index, unheard)
  })
}
