/*
 * Takes ops through the queue: they're stored as rows, claimed by being given a log number, then
 * deleted or owed again. The claim is kept in the row itself, so clearing up needs only the ids
 * that reached the log. Each test opens its own index, but the emission switch belongs to the
 * module and outlives a test, so it has to be on again when one ends.
 */
import { beforeEach, expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import { noteSetOp, stateResurrectOp, stateSetOp } from '../shared/opBuilders.ts'
import {
  countOutboxOps,
  deleteOutboxOps,
  enqueueOutboxOps,
  isOutboxEmitting,
  listAnnouncedSourceIds,
  listClaimedOutboxOps,
  listOutboxOps,
  markAnnounced,
  markBackfilled,
  markOutboxOpsPublished,
  markTranscriptsBackfilled,
  readPublishState,
  settlePublishedOutboxOps,
  transcriptsBackfilled,
  withoutOutboxEmission,
} from './outbox.ts'
import { withTransaction } from './transaction.ts'

let index: ReturnType<typeof openTestIndex>

beforeEach(() => {
  index = openTestIndex()
})

/**
 * The ops share a track and a type and still give one row each, since enqueueOutboxOps replaces
 * nothing that waits.
 */
const queue = (count: number) =>
  enqueueOutboxOps(
    index,
    Array.from({ length: count }, (_, at) => noteSetOp('take:1', `${at}`)),
  )

test('ops wait in order, less those of words-only tracks', () => {
  enqueueOutboxOps(index, [
    stateResurrectOp('take:1'),
    noteSetOp('note:2', 'stays here'),
    stateSetOp('take:1', 'active'),
  ])
  const rows = listOutboxOps(index)
  expect(rows).toMatchObject([
    { sourceId: 'take:1', type: 'state.resurrect', payload: {}, publishedSeq: null },
    { sourceId: 'take:1', type: 'state.set', payload: { state: 'active' }, publishedSeq: null },
  ])
  // The time is taken once per call, so it can't tell these two apart: their order rests on the id
  // alone.
  expect(rows[0]?.createdAt).toBe(rows[1]?.createdAt)
  expect(listOutboxOps(index, 1)).toEqual(rows.slice(0, 1))
})

test('an op goes with the change it reports when that is rolled back', () => {
  const failing = () =>
    withTransaction(index, () => {
      // The op is really inserted before the throw, so the count of 0 below can only come from the
      // rollback.
      queue(1)
      throw new Error('the row could not be written')
    })
  expect(failing).toThrow('the row could not be written')
  expect(countOutboxOps(index)).toBe(0)
})

test('applying what peers said queues nothing, and the switch comes back however that ends', () => {
  const answer = withoutOutboxEmission(() => {
    expect(() =>
      withoutOutboxEmission(() => {
        queue(1)
        throw new Error('bad row')
      }),
    ).toThrow('bad row')
    // The inner call has put back the value it found, which was false, not true. Were it to switch
    // emission on outright, this op would be queued.
    queue(1)
    return isOutboxEmitting()
  })
  // The answer was read inside the outer call, so it's false; the second value is read after that
  // call has restored the switch.
  expect([answer, isOutboxEmitting(), countOutboxOps(index)]).toEqual([false, true, 0])
  // @ts-expect-error Work that waits would switch off the ops of everything else done meanwhile.
  void withoutOutboxEmission(async () => 1)
})

test('after a publish that was cut off, what reached the log is done and the rest is owed again', () => {
  queue(4)
  const ids = listOutboxOps(index).map((row) => row.id)
  markOutboxOpsPublished(
    index,
    ids.slice(0, 3).map((id, at) => ({ id, seq: 8 + at })),
  )
  expect(listOutboxOps(index).map((row) => row.publishedSeq)).toEqual([8, 9, 10, null])
  const claimed = listClaimedOutboxOps(index).map((row) => row.id)
  expect(claimed).toEqual(ids.slice(0, 3))
  // Deletion comes first, so only the third op still has a number to clear. The fourth was never
  // claimed and doesn't count as requeued.
  expect(settlePublishedOutboxOps(index, claimed.slice(0, 2))).toEqual({ confirmed: 2, requeued: 1 })
  expect(listOutboxOps(index).map(({ id, publishedSeq }) => [id, publishedSeq])).toEqual([
    [ids[2], null],
    [ids[3], null],
  ])
})

test('a whole publish is deleted at once', () => {
  queue(501)
  // The first op is held back to show that only the given ids go, not the whole queue.
  const [kept, ...published] = listOutboxOps(index)
  deleteOutboxOps(
    index,
    published.map((row) => row.id),
  )
  expect(listOutboxOps(index)).toEqual([kept])
})

test('each one-time mark leaves the others alone, whichever comes first', () => {
  expect(readPublishState(index)).toEqual({ backfilledAt: null, backfilledOps: 0 })
  expect(transcriptsBackfilled(index)).toBe(false)
  markTranscriptsBackfilled(index)
  // The row exists by now, with no count given. The 0 has to come from the table, as a
  // destructuring default replaces undefined but not NULL.
  expect(readPublishState(index)).toEqual({ backfilledAt: null, backfilledOps: 0 })
  markBackfilled(index, 12)
  expect(readPublishState(index)).toEqual({ backfilledAt: expect.any(String), backfilledOps: 12 })
  expect(transcriptsBackfilled(index)).toBe(true)
})

test('a recording stays announced from the first time', () => {
  markAnnounced(index, ['take:1'])
  // Replaces the real time with a word that no later call would write, so that an overwritten row
  // shows.
  index.prepare("UPDATE sync_announced SET announced_at = 'first'").run()
  markAnnounced(index, ['take:1', 'take:2'])
  expect(listAnnouncedSourceIds(index)).toEqual(new Set(['take:1', 'take:2']))
  expect(
    index.prepare("SELECT count(*) FROM sync_announced WHERE announced_at = 'first'").pluck().get(),
  ).toBe(1)
})
