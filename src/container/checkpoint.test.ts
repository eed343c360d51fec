/*
 * Checks that a checkpoint can stand in for the operations it covers. Random histories are merged
 * once in full and once as checkpoint plus tail, and both must give the same serialized library. A
 * second test spells out on a short history which operations are kept.
 */
import { expect, test } from 'vitest'
import { pick, seededRandom } from '../../scripts/sample-library/random.ts'
import { opsOf, randomOps } from '../../test/syncOps.ts'
import type { SyncOp } from '../shared/syncOp.ts'
import { buildCheckpoint, checkpointTail } from './checkpoint.ts'
import { serializeMergedRecording } from './librarySnapshot.ts'
import { mergeSorted } from './merge.ts'

/**
 * Comparing text makes the order of recordings and fields count too, not just their values.
 */
const bytesOf = (ops: readonly SyncOp[]) => JSON.stringify(mergeSorted(ops).map(serializeMergedRecording))

test('a device that starts from a checkpoint comes to the same library, also after whatever is said later', () => {
  for (let seed = 1; seed <= 60; seed++) {
    // The same seed gives the same history, so the seed named in a failure is enough to repeat it.
    const random = seededRandom(seed, 1)
    const all = randomOps(random, { ops: 600, recordings: 5 })
    // The last 200 operations are unknown to the checkpoint and test that it dropped nothing they
    // depend on.
    const [ops, later] = [all.slice(0, 400), all.slice(400)]
    const deviceId = pick(random, ['phone:b', 'mac:a'])
    const throughSeq = Math.floor(random() * 130)
    const tail = checkpointTail(ops, deviceId, throughSeq)
    const checkpoint = buildCheckpoint(ops, deviceId, throughSeq)
    expect(checkpoint.length, `seed ${seed}`).toBeLessThanOrEqual(ops.length - tail.length)
    expect(bytesOf([...checkpoint, ...tail]), `seed ${seed}`).toBe(bytesOf(ops))
    expect(bytesOf([...checkpoint, ...tail, ...later]), `seed ${seed}`).toBe(bytesOf(all))

    // With shadowed writes dropped, equality is asked for the present history only, not after
    // later operations.
    const smallest = buildCheckpoint(ops, deviceId, throughSeq, { dropShadowedWrites: true })
    expect(bytesOf([...smallest, ...tail]), `seed ${seed}`).toBe(bytesOf(ops))
  }
})

test('of the machines only the last word stays, of the user every one', () => {
  const ops = opsOf([
    ['07:00', 'recording.created'],
    ['07:01', 'recording.created', { recordedAt: '2026-02-01T07:00:00.000Z' }],
    ['07:02', 'recording.created', { recordedAt: '2026-02-01T07:00:00.000Z' }],
    ['08:00', 'title.set', { title: 'machine', titleSource: 'local' }],
    ['08:10', 'title.set', { title: 'typed', titleSource: 'user' }],
    ['08:20', 'title.revert'],
    ['08:30', 'title.set', { title: 'typed again', titleSource: 'user' }],
    ['09:00', 'title.set', { title: 'better machine', titleSource: 'local' }],
    ['10:00', 'tag.add', { tag: 'Rock' }],
    ['10:05', 'tag.remove', { tag: 'rock' }],
  ])
  // However they were read.
  for (const read of [ops, ops.toReversed()]) {
    // Of the creations 2 stays, as 3 repeats its date. The machine's title 4 gives way to 8, the
    // user's 5, 6 and 7 all stay, and removing "rock" at 10 replaces adding "Rock" at 9.
    expect(buildCheckpoint(read, 'phone:1', 10).map(({ seq }) => seq)).toEqual([2, 5, 6, 7, 8, 10])
  }
})
