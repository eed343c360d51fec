/*
 * Takes merged records through the snapshot file and back, and checks when the file is believed.
 * Records are built by hand or left as `newMergedRecording` makes them, wrapped by
 * `buildLibrarySnapshot`, written, and read through `LibrarySnapshotReader`, which parses again
 * only when the file's stamp changes. The last test stands apart: it sums up a made-up scan with
 * `summarizeScan`.
 */
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import type { SyncOp } from '../shared/syncOp.ts'
import {
  buildLibrarySnapshot,
  LibrarySnapshotReader,
  mergedFromSnapshot,
  writeLibrarySnapshot,
} from './librarySnapshot.ts'
import { type MergedRecording, newMergedRecording } from './mergedRecording.ts'
import type { ContainerScan } from './scan.ts'
import { summarizeScan } from './scanSummary.ts'

const nothingScanned: ContainerScan = {
  root: '/shared',
  protocolVersion: null,
  devices: [],
  ops: [],
  gaps: [],
  hasUnreadable: false,
  malformed: [],
}

const snapshotOf = (root: string, merged: MergedRecording[] = []) =>
  buildLibrarySnapshot({
    root,
    syncDeviceId: 'mac:1',
    summary: summarizeScan(nothingScanned, () => 0),
    merged,
  })

/**
 * The `home` folder doesn't exist yet, so writing has to make it.
 */
const inSnapshotFile = (work: (path: string, folder: string) => void) =>
  withTempFolder('pellucrane-test-', (folder) => work(join(folder, 'home', 'sync-library.json'), folder))

test('every record comes back as it was merged, also those that nobody sees', () =>
  inSnapshotFile((path) => {
    const stamp = { timestampMs: 1_700_000_000_000, deviceId: 'phone-1', seq: 7 }
    // Covers what JSON can't hold as it is, the Map of tags, and a deleted state that must not
    // drop the record.
    const written: MergedRecording = {
      ...newMergedRecording('phone:a'),
      hasCreated: true,
      recordedAt: '2026-01-02T03:04:05.678Z',
      capture: { sampleRate: 48000 },
      createdByDeviceId: 'phone-1',
      title: { value: 'Harbour', stamp, rank: 1 },
      state: { value: 'deleted', stamp, rank: 0 },
      tags: new Map([['rock', { present: false, displayName: 'Rock', stamp }]]),
    }
    const unannounced = newMergedRecording('phone:b')
    writeLibrarySnapshot(path, snapshotOf('/shared', [written, unannounced]))

    const snapshot = new LibrarySnapshotReader(path).readFor('/shared')
    expect(snapshot && [...mergedFromSnapshot(snapshot).values()]).toEqual([written, unannounced])
    expect(readFileSync(path, 'utf8')).not.toContain('\n')
    // Nothing of the temporary file that was written first may stay behind.
    expect(readdirSync(join(path, '..'))).toEqual(['sync-library.json'])
  }))

test('a file from before a field was shared reads as if nobody wrote the field', () => {
  const snapshot = snapshotOf('/shared', [newMergedRecording('phone:a')])
  // A deep copy, so that the delete below leaves the snapshot it is compared with whole.
  const older = JSON.parse(JSON.stringify(snapshot))
  delete older.records[0].registers.sourceAvailable
  expect(mergedFromSnapshot(older)).toEqual(mergedFromSnapshot(snapshot))
})

test('the file is parsed once for each change, and answers only for the folder it was read from', () =>
  inSnapshotFile((path) => {
    const reader = new LibrarySnapshotReader(path)
    expect(reader.read()).toBeNull()
    writeLibrarySnapshot(path, snapshotOf('/shared'))
    const first = reader.read()
    expect(first?.root).toBe('/shared')
    expect(reader.read()).toBe(first)
    // Roots are compared as plain strings, so a trailing slash makes it another folder.
    expect(reader.readFor('/shared/')).toBeNull()
    writeLibrarySnapshot(path, snapshotOf('/other'))
    expect(reader.readFor('/other')).not.toBeNull()
    // Without a file there is no stamp, and the reader must drop what it held rather than answer
    // from it.
    rmSync(path)
    expect(reader.read()).toBeNull()
  }))

test('a file that is no snapshot of this version reads as none', () =>
  inSnapshotFile((path) => {
    const good = snapshotOf('/shared')
    writeLibrarySnapshot(path, good)
    const reader = new LibrarySnapshotReader(path)
    // Each breaks one check of `isSnapshot`; `JSON.stringify` leaves out the undefined summary, so
    // that key is missing.
    for (const bad of [{ version: 2 }, { records: {} }, { root: null }, { summary: undefined }]) {
      writeFileSync(path, JSON.stringify({ ...good, ...bad }))
      expect(reader.read(), JSON.stringify(bad)).toBeNull()
    }
    writeFileSync(path, JSON.stringify(good).slice(0, -9))
    expect(reader.read()).toBeNull()
  }))

test('a scan is summed up device by device, ops past a gap included', () => {
  const op: SyncOp = {
    id: 'phone-1:1',
    deviceId: 'phone-1',
    seq: 1,
    timestamp: '2026-01-02T03:04:05.678Z',
    type: 'note.set',
    sourceId: 'phone:a',
    payload: { note: '' },
  }
  // The chunks hold 1, 0 and 2 ops and the checkpoint 1, which makes 4; the empty chunk still
  // counts among the 3.
  const device = {
    deviceId: 'phone-1',
    info: null,
    chunks: [[op], [], [op, op]].map((ops, at) => ({ relativePath: `${at}.ndjson`, ops, complete: true })),
    checkpointOps: [op],
    throughSeq: 1,
    hasGap: true,
  }
  const scan = { ...nothingScanned, devices: [device], ops: [op, op, op, op] }
  // The callback takes the place of counting audio files: `phone-1` has 7 characters, hence 7.
  expect(summarizeScan(scan, (deviceId) => deviceId.length)).toMatchObject({
    opsTotal: 4,
    devices: [{ deviceId: 'phone-1', chunks: 3, ops: 4, throughSeq: 1, hasGap: true, audioFiles: 7 }],
  })
})
