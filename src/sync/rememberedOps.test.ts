/*
 * Checks which ops stay known to this Mac after the shared folder has lost or changed them. The
 * tests alter files in a temp folder and call `knownIn` after each step. Such a call scans the
 * folder and also brings the copies under SYNC_LOGS_DIR up to date, so a later expectation rests
 * on the calls before it.
 */
import { mkdirSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { opsOf } from '../../test/syncOps.ts'
import { ContainerPaths } from '../container/paths.ts'
import { scanContainer } from '../container/scan.ts'
import { removeFolder, withTempFolder } from '../filesystem/tempFolder.ts'
import { serializeChunk } from '../shared/syncChunk.ts'
import type { SyncOp } from '../shared/syncOp.ts'
import { everyKnownOp, SYNC_LOGS_DIR } from './rememberedOps.ts'

// Left there, these copies would count as another folder's in the next test, and ops about its
// recordings would come in from them.
afterEach(() => removeFolder(SYNC_LOGS_DIR))

const ops = opsOf([
  ['08:00', 'recording.created'],
  ['09:00', 'title.set', { title: 'typed', titleSource: 'user' }],
  ['10:00', 'title.revert'],
])

/**
 * One op may come both from the scan and from a copy, hence the Set. `sort` without a comparer
 * goes by text, so 11 stands before 2.
 */
const knownIn = (root: string) =>
  [...new Set(everyKnownOp(scanContainer(root), 'mac:1').map(({ seq }) => seq))].sort()

test('an op that was read once stays known, in whatever state iCloud leaves its file', () =>
  withTempFolder('pellucrane-test-', (root) => {
    const paths = new ContainerPaths(root)
    const chunk = paths.deviceOpChunk('phone:1', 1)
    mkdirSync(paths.deviceOpsDir('phone:1'), { recursive: true })
    const text = serializeChunk(ops)
    // It arrives in two pieces.
    writeFileSync(chunk, text.slice(0, text.lastIndexOf('{"id"') + 9))
    expect(knownIn(root)).toEqual([1, 2])
    truncateSync(chunk)
    // An empty file isn't larger than its copy, so the copy stays and gives both ops.
    expect(knownIn(root)).toEqual([1, 2])
    writeFileSync(chunk, text)
    expect(knownIn(root)).toEqual([1, 2, 3])
    rmSync(join(root, 'devices'), { recursive: true })
    expect(knownIn(root)).toEqual([1, 2, 3])
  }))

test('while iCloud has a checkpoint, the one that was here last counts, also if an earlier one was longer', () =>
  withTempFolder('pellucrane-test-', (root) => {
    const paths = new ContainerPaths(root)
    const [first, second] = ['1.ndjson', '2.ndjson'].map((name) =>
      paths.deviceCheckpointChunk('phone:1', name),
    ) as [string, string]
    mkdirSync(paths.deviceCheckpointDir('phone:1'), { recursive: true })
    writeFileSync(first, serializeChunk(ops.slice(0, 2)))
    expect(knownIn(root)).toEqual([1, 2])
    writeFileSync(first, serializeChunk(ops.slice(2)))
    // One op replaces two, so size can't decide as it does for a log: the copy is written anew
    // whenever ops are read without a gap.
    expect(knownIn(root)).toEqual([3])
    truncateSync(first)
    writeFileSync(second, serializeChunk(ops.slice(0, 1)))
    // Op 1 comes from the second piece. The emptied first one is a gap, so the copy isn't replaced
    // and still gives op 3.
    expect(knownIn(root)).toEqual([1, 3])
    rmSync(paths.deviceCheckpointDir('phone:1'), { recursive: true })
    expect(knownIn(root)).toEqual([3])
  }))

test('a piece of a log that can’t be read keeps nobody from the others', () =>
  withTempFolder('pellucrane-test-', (root) => {
    const paths = new ContainerPaths(root)
    // A folder by the name of a chunk has no bytes to copy, and the ops of chunk 1 must come
    // through all the same.
    mkdirSync(paths.deviceOpChunk('phone:1', 4), { recursive: true })
    writeFileSync(paths.deviceOpChunk('phone:1', 1), serializeChunk(ops))
    expect(knownIn(root)).toEqual([1, 2, 3])
    // As the Finder does in a folder that somebody looks at.
    writeFileSync(join(SYNC_LOGS_DIR, '.DS_Store'), 'view')
    expect(knownIn(root)).toEqual([1, 2, 3])
  }))

test('another folder starts without the phone’s recordings, but not without what the phone said of those there', () =>
  withTempFolder('pellucrane-test-', (folder) => {
    const [before, root] = [join(folder, 'before'), join(folder, 'now')]
    const write = (at: string, deviceId: string, told: readonly SyncOp[]) => {
      const paths = new ContainerPaths(at)
      mkdirSync(paths.deviceOpsDir(deviceId), { recursive: true })
      writeFileSync(paths.deviceOpChunk(deviceId, 1), serializeChunk(told))
    }
    const [created, ...said] = ops
    const phones = ops.map((op) => ({ ...op, seq: op.seq + 10, sourceId: 'phone:b' }))
    write(before, 'phone:1', [...said, ...phones])
    expect(knownIn(before)).toEqual([11, 12, 13, 2, 3])
    expect(knownIn(root)).toEqual([])
    write(root, 'mac:1', created ? [created] : [])
    // The creation is known here now, so 2 and 3 come in from the copies of `before`. 11 to 13
    // stay out: their creation is told only there, and not by mac:1.
    expect(knownIn(root)).toEqual([1, 2, 3])
  }))
