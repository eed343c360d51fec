/*
 * Publishes queued ops into a temporary container and reads the log back with scanContainer, to
 * see which ops got which numbers and what became of the outbox. Interrupted publishes are
 * imitated by claiming numbers by hand, by blocking a path or by moving files away, after which an
 * ordinary publish has to recover. The root, the index and the clock are made anew before each
 * test, and helpers read these shared variables when called. Later tests turn to timestamps: how
 * long-queued ops rank against the phone's, and how dates in payloads are written.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import { MonotonicClock } from '../container/clock.ts'
import { merge } from '../container/merge.ts'
import { scanContainer } from '../container/scan.ts'
import {
  countOutboxOps,
  enqueueOutboxOps,
  listOutboxOps,
  markOutboxOpsPublished,
} from '../database/outbox.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { noteSetOp, recordingCreatedOp, titleSetOp } from '../shared/opBuilders.ts'
import { serializeChunk } from '../shared/syncChunk.ts'
import { LOG_END_PATH } from './ownLog.ts'
import { publishOutbox } from './publishOutbox.ts'

const DEVICE = 'mac:1'

let root: string
let index: ReturnType<typeof openTestIndex>
let clock: MonotonicClock

beforeEach(() => {
  root = makeTempFolder('pellucrane-shared-')
  onTestFinished(() => removeFolder(root))
  // The remembered end of the log lies outside the temporary root. Left in place, it would make
  // the next test's numbers go on from this one's instead of starting at 1.
  rmSync(LOG_END_PATH, { force: true })
  index = openTestIndex()
  clock = new MonotonicClock({ filePath: join(root, 'clock.json') })
})

const device = (...names: string[]) => join(root, 'devices', DEVICE, ...names)
/**
 * A second index can be passed to act as another home folder that writes to the same device's log.
 */
const publish = (from = index) => publishOutbox({ root, deviceId: DEVICE, index: from, clock })
const queueNotes = (...notes: string[]) =>
  enqueueOutboxOps(
    index,
    notes.map((note) => noteSetOp('take:1', note)),
  )
const publishedNotes = () => scanContainer(root).ops.map(({ seq, payload }) => [seq, payload.note])
const recordedSeq = () => JSON.parse(readFileSync(device('info.json'), 'utf8')).opsThroughSeq

test('a large backlog goes out in several passes, numbered without a hole', () => {
  queueNotes(...Array.from({ length: 1200 }, (_, at) => `${at + 1}`))
  // A chunk is named after its first number, padded to 16 digits. With 500 ops a pass, the 1200
  // start at 1, 501 and 1001, and the last chunk holds 200.
  const chunks = ['0000000000000001', '0000000000000501', '0000000000001001'].map((name) => `${name}.ndjson`)
  for (const [at, throughSeq] of [500, 1000, 1200].entries()) {
    expect(publish()).toEqual({
      published: at < 2 ? 500 : 200,
      confirmed: 0,
      requeued: 0,
      throughSeq,
      chunk: `devices/${DEVICE}/ops/${chunks[at]}`,
    })
    expect(recordedSeq()).toBe(throughSeq)
  }
  expect(publish()).toMatchObject({ published: 0, throughSeq: 1200, chunk: null })
  expect(readdirSync(device('ops')).sort()).toEqual(chunks)
  expect(publishedNotes()).toEqual(Array.from({ length: 1200 }, (_, at) => [at + 1, `${at + 1}`]))
})

test.each([
  ['ops', { confirmed: 0, requeued: 2, published: 2 }],
  ['info.json', { confirmed: 2, requeued: 0, published: 0 }],
])('a publish that failed at %s is brought to its end by the next one', (name, result) => {
  queueNotes('a', 'b')
  // Blocking 'ops' stops the chunk itself, so the claimed ops never reach the log and are
  // requeued. Blocking 'info.json' stops the step after it: the chunk is already there, and the
  // next publish finds both ops in it and only confirms them.
  const obstacle = device(name)
  if (name === 'ops') {
    mkdirSync(device(), { recursive: true })
    writeFileSync(obstacle, 'a file in the way of a folder')
  } else mkdirSync(join(obstacle, 'a folder in the way of a file'), { recursive: true })
  expect(() => publish()).toThrow()
  // Rows are deleted as the last step, so a throw at either place leaves both in the outbox with
  // their claims.
  expect(countOutboxOps(index)).toBe(2)
  rmSync(obstacle, { recursive: true })
  expect(publish()).toMatchObject({ ...result, throughSeq: 2 })
  expect(publishedNotes()).toEqual([
    [1, 'a'],
    [2, 'b'],
  ])
  expect([recordedSeq(), countOutboxOps(index)]).toEqual([2, 0])
})

test('a publish cut off before its chunk goes on, though iCloud has put the chunk before it away', () => {
  // Does only the marking step of a publish, as if the process had ended right after it. Every
  // queued row gets the same number, so it suits a queue of one.
  const claim = (seq: number) =>
    markOutboxOpsPublished(
      index,
      listOutboxOps(index).map(({ id }) => ({ id, seq })),
    )
  const chunk = device('ops', '0000000000000001.ndjson')
  queueNotes('a')
  publish()
  writeFileSync(chunk, '')
  queueNotes('b')
  claim(2)
  // The log is known to end at 1, so an op that claimed 2 can't be in it. It is requeued without a
  // look at the first chunk and gets 2 again.
  expect(publish()).toMatchObject({ confirmed: 0, requeued: 1, published: 1, throughSeq: 2 })
  // Whether this one was in the chunk is anybody's guess until that is back.
  queueNotes('c')
  claim(1)
  // A claim on 1 can only be settled by reading the first chunk. Publishing throws rather than
  // risk telling the op twice, and the row stays queued.
  expect(() => publish()).toThrow("isn't here")
  expect(countOutboxOps(index)).toBe(1)
})

test('while iCloud shows nothing of the log, new ops still get new numbers', () => {
  queueNotes('a', 'b')
  publish()
  const away = join(root, 'not here yet')
  renameSync(device(), away)
  // With the device folder moved away, the 2 can only come from what this Mac remembered of its
  // log's end.
  expect(publish()).toMatchObject({ published: 0, throughSeq: 2 })
  queueNotes('c')
  expect(publish()).toMatchObject({ published: 1, throughSeq: 3 })
  const first = '0000000000000001.ndjson'
  renameSync(join(away, 'ops', first), device('ops', first))
  expect(publishedNotes()).toEqual([
    [1, 'a'],
    [2, 'b'],
    [3, 'c'],
  ])
})

test('a number that another home folder used meanwhile doesn’t pass for an op of ours', () => {
  queueNotes('a', 'b')
  // Claims 1 and 2 without writing a chunk. The other index then uses 1 for its own note, so the
  // number matches but the content doesn't, and both ops move on to 2 and 3.
  markOutboxOpsPublished(
    index,
    listOutboxOps(index).map(({ id }, at) => ({ id, seq: at + 1 })),
  )
  const other = openTestIndex()
  enqueueOutboxOps(other, [noteSetOp('take:2', 'its own')])
  publish(other)
  expect(publish()).toMatchObject({ requeued: 2, published: 2 })
  expect(publishedNotes()).toEqual([
    [1, 'its own'],
    [2, 'a'],
    [3, 'b'],
  ])
})

test.each([
  ['loses to a later one on the phone', false, 'on the phone'],
  ['beats one of the phone that was seen before', true, 'on the Mac'],
])('a title that waited for days %s', (_, isSeen, expected) => {
  // Only Date is replaced; real timers keep running.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  vi.setSystemTime('2026-03-02T10:00:00Z')
  const typed = (title: string) => titleSetOp('phone:a', { title, titleSource: 'user' })
  enqueueOutboxOps(index, [typed('on the Mac')])
  const timestamp = '2026-03-03T10:00:00.000Z'
  const phoneOp = { ...typed('on the phone'), id: 'phone-1:1', deviceId: 'phone-1', seq: 1, timestamp }
  // The op is queued on 2 March, the phone's is of 3 March, and publishing happens on 4 March.
  // Unseen, the phone's is later than the Mac's queueing time and wins. Once observed, it pushes
  // the Mac's stamp past 3 March, although the op was queued before.
  if (isSeen) clock.observe(timestamp)
  vi.setSystemTime('2026-03-04T10:00:00Z')
  publish()
  const ops = [phoneOp, ...scanContainer(root).ops]
  expect(merge(ops).get('phone:a')?.title.value).toBe(expected)
})

test('what is changed while a publish begins waits for the next one, and counts as later than all that was seen', () => {
  // A century ahead of the wall clock, so a stamp can only be later by following what the clock
  // has observed.
  const seen = '2126-03-01T10:00:00.000Z'
  clock.observe(seen)
  const { stampsFor } = clock
  // Queues 'b' at the moment 'a' is being dated. Having no time yet, 'b' is passed over by this
  // publish; the mock applies once, so the second publish dates it normally.
  vi.spyOn(clock, 'stampsFor').mockImplementationOnce((times) => {
    queueNotes('b')
    return stampsFor.call(clock, times)
  })
  queueNotes('a')
  for (const note of ['a', 'b']) {
    expect(publish()).toMatchObject({ published: 1 })
    expect(scanContainer(root).ops.at(-1)?.payload.note).toBe(note)
  }
  for (const { timestamp } of scanContainer(root).ops) expect(timestamp > seen).toBe(true)
})

test('a date in another form than the phone reads is put right', () => {
  const created = (recordedAt: string) =>
    recordingCreatedOp('take:1', { recordedAt, durationSeconds: 1, fileSizeBytes: 1, deviceUdid: DEVICE })
  // Ten o'clock at +01:00 becomes 09:00 in UTC, and text that is no date becomes null, while the
  // op itself is still published.
  enqueueOutboxOps(index, [created('2026-03-02T10:00:00+01:00'), created('last summer')])
  publish()
  const { ops, malformed } = scanContainer(root)
  expect(malformed).toEqual([])
  expect(ops.map(({ payload }) => payload.recordedAt)).toEqual(['2026-03-02T09:00:00.000Z', null])
  expect(readFileSync(device('ops', '0000000000000001.ndjson'), 'utf8')).toBe(serializeChunk(ops))
})
