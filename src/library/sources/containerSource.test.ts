/*
 * Tests the source that lists what the last sync pass read from a shared folder. No pass runs
 * here: `sync` writes the snapshot that one would leave behind, and the source is then asked about
 * it. One source lives through a whole test, so it has to notice each new snapshot by itself. The
 * shared folder matters for the audio files and for the inspection, while the recordings come from
 * the snapshot.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { buildLibrarySnapshot, writeLibrarySnapshot } from '../../container/librarySnapshot.ts'
import { type MergedRecording, newMergedRecording } from '../../container/mergedRecording.ts'
import type { ContainerScanSummary } from '../../container/scanSummary.ts'
import { withTempFolder } from '../../filesystem/tempFolder.ts'
import { ContainerSource } from './containerSource.ts'

const stamp = { timestampMs: 1, deviceId: 'phone-1', seq: 1 }
const THIS_MAC = 'mac:1'

/**
 * A recording that a phone announced, unless `facts` say otherwise: they come last and win. `day`
 * is put behind a 0, so it has to be a single digit.
 */
const recording = (
  sourceId: string,
  day: number | null,
  facts: Partial<MergedRecording> = {},
): MergedRecording => ({
  ...newMergedRecording(sourceId),
  hasCreated: true,
  createdByDeviceId: 'phone-1',
  recordedAt: day === null ? null : `2026-01-0${day}T10:00:00.000Z`,
  ...facts,
})

const nothingScanned: ContainerScanSummary = {
  protocolVersion: null,
  devices: [],
  opsTotal: 0,
  gaps: [],
  malformed: [],
}

/**
 * Gives `work` a folder and a source of its own. The device id is passed as a function, so a test
 * can change the answer after the source is made.
 */
const withContainer = (
  work: (container: {
    root: string
    source: ContainerSource
    /**
     * Each call replaces the whole snapshot. `root` is the folder that the snapshot claims to have
     * been read from.
     */
    sync: (merged: MergedRecording[], summary?: Partial<ContainerScanSummary>, root?: string) => void
  }) => Promise<void>,
  syncDeviceId = () => THIS_MAC,
) =>
  withTempFolder('pellucrane-test-', (folder) => {
    const root = join(folder, 'shared')
    mkdirSync(root)
    // Beside the shared folder and not in it, so it outlives the removal of that folder in the
    // last test.
    const snapshotPath = join(folder, 'sync-library.json')
    return work({
      root,
      source: new ContainerSource(root, { syncDeviceId, snapshotPath }),
      sync: (merged, summary, readRoot = root) =>
        writeLibrarySnapshot(
          snapshotPath,
          buildLibrarySnapshot({
            root: readRoot,
            syncDeviceId: THIS_MAC,
            summary: { ...nothingScanned, ...summary },
            merged,
          }),
        ),
    })
  })

/**
 * Compared with undefined, so that a limit of 0 reaches the source as a limit.
 */
const idsOf = async (source: ContainerSource, limit?: number) =>
  (await source.listRecordings(limit === undefined ? {} : { limit })).map((record) => record.sourceId)

test('what the last pass read is listed newest first, without what is gone or lies on this Mac anyway', () =>
  withContainer(async ({ root, source, sync }) => {
    expect(await idsOf(source)).toEqual([])
    // `take:here` and `4C0E` both name this Mac as their maker, yet just the take is left out of
    // the listing. A take from another Mac is listed.
    sync([
      recording('phone:undated', null),
      recording('phone:b', 2),
      recording('phone:B', 2),
      recording('phone:new', 3),
      recording('take:here', 4, { createdByDeviceId: THIS_MAC }),
      recording('take:other-mac', 1, { createdByDeviceId: 'mac:2' }),
      recording('4C0E', 1, { createdByDeviceId: THIS_MAC }),
      recording('phone:unannounced', 5, { hasCreated: false }),
      recording('phone:deleted', 5, { state: { value: 'deleted', stamp, rank: 0 } }),
      recording('phone:unavailable', 5, { sourceAvailable: { value: false, stamp, rank: 0 } }),
    ])
    // Equal dates are ordered by code units: `B` is 66 and `b` is 98, so `phone:B` comes first.
    // The one without a date comes last.
    const all = ['phone:new', 'phone:B', 'phone:b', '4C0E', 'take:other-mac', 'phone:undated']
    expect(await idsOf(source)).toEqual(all)
    expect(await idsOf(source, 2)).toEqual(all.slice(0, 2))
    expect(await idsOf(source, 0)).toEqual([])
    // Of the ten, the unannounced, the deleted and the unavailable one don't count. The 7 left are
    // one more than the listing has, since `take:here` is among them.
    expect((await source.inspect()).voiceMemoRecordCount).toBe(7)
    // A lookup by id also reaches what the listing leaves out, so a deleted recording can be told
    // from one that was never there.
    expect(source.mergedRecording('phone:deleted')?.state.value).toBe('deleted')
    expect(source.mergedRecording('phone:never')).toBeNull()

    // Nothing of the earlier snapshot stays: what the new one lacks is no longer listed.
    sync([recording('phone:next', 1)])
    expect(await idsOf(source)).toEqual(['phone:next'])
    // The same recording, but read from another folder. Such a snapshot says nothing about this
    // one, so the listing is empty.
    sync([recording('phone:next', 1)], {}, `${root}-before`)
    expect(await idsOf(source)).toEqual([])
  }))

test('once a copied Mac has an id of its own, what the other one recorded is listed', () => {
  let selfDeviceId = THIS_MAC
  return withContainer(
    async ({ source, sync }) => {
      const recorded = [recording('rec:there', 1, { createdByDeviceId: THIS_MAC })]
      sync(recorded)
      expect(await idsOf(source)).toEqual([])
      selfDeviceId = 'mac:2'
      // The same recordings again, in a snapshot that still names `mac:1`. What counts is the id
      // that the source is told now, and by that the recording comes from elsewhere.
      sync(recorded)
      expect(await idsOf(source)).toEqual(['rec:there'])
    },
    () => selfDeviceId,
  )
})

test('a record tells whose audio it is and finds it, also when it arrives after the listing', () =>
  withContainer(async ({ root, source, sync }) => {
    sync([
      recording('phone:a', 1, {
        originalTitle: 'Harbour',
        durationSeconds: 12.5,
        fileSizeBytes: 900,
        deviceUdid: 'U1',
        capture: { sampleRate: 48000 },
      }),
      recording('phone:../../../x', null),
    ])
    const [record, climbing] = await source.listRecordings()
    // The colon of the id becomes a dash in the file name, and the folder is that of the device
    // that made the recording. The path is given although no file lies there yet, which is why
    // `resolvedBackupPath` is null.
    expect(record).toEqual({
      sourceId: 'phone:a',
      deviceId: 'container',
      title: 'Harbour',
      recordedAt: '2026-01-01T10:00:00.000Z',
      durationSeconds: 12.5,
      originalRelativePath: 'audio/phone-1/phone-a.m4a',
      resolvedBackupPath: null,
      fileSizeBytes: 900,
      deleted: false,
      rawMetadata: { sampleRate: 48000, syncDeviceId: 'phone-1', deviceUdid: 'U1' },
    })
    // An id that would climb out of the folder gets no path, but its recording is listed all the
    // same.
    expect(climbing?.originalRelativePath).toBeNull()

    const audio = join(root, 'audio/phone-1/phone-a.m4a')
    mkdirSync(join(audio, '..'), { recursive: true })
    // Five bytes where the record says 900: the size told by the snapshot doesn't decide whether
    // audio is found.
    writeFileSync(audio, 'sound')
    // This record was listed before the file arrived, so the file has to be looked for at the time
    // of the question.
    expect(record && (await source.resolveAudio(record))).toBe(audio)
    const [listedNow] = await source.listRecordings()
    expect(listedNow?.resolvedBackupPath).toBe(audio)
    // iCloud took the bytes back.
    writeFileSync(audio, '')
    // The record still carries the path found before, but an empty file doesn't count as audio.
    expect(listedNow && (await source.resolveAudio(listedNow))).toBeNull()
  }))

test('the inspection says how far the container was read', () =>
  withContainer(async ({ root, source, sync }) => {
    // The folder is there but has no snapshot, which is a normal state with a count of 0.
    expect(await source.inspect()).toMatchObject({
      ok: true,
      voiceMemoRecordCount: 0,
      notes: [`Sync container at ${root}`, 'Not read yet: no sync pass has run over this folder.'],
    })
    // Shared by both devices below. Without `info` a device has no name to show, and `hasGap` adds
    // that it is still downloading.
    const device = { ops: 9, audioFiles: 0, info: null, chunks: 2, throughSeq: 5, hasGap: true }
    const info = {
      deviceId: 'phone-1',
      name: 'Ada’s phone',
      platform: 'ios',
      appVersion: '1.0.0',
      lastSeenAt: '2026-01-01T10:00:00.000Z',
      opsThroughSeq: 5,
      hasCheckpoint: false,
    }
    sync([recording('phone:a', 1), recording('phone:b', 1, { hasCreated: false })], {
      protocolVersion: 1,
      devices: [
        { ...device, deviceId: 'mac:2' },
        { ...device, deviceId: 'phone-1', info, hasGap: false },
      ],
      gaps: ['devices/mac:2/ops/0000000000000006.ndjson'],
      malformed: ['x.ndjson: SyncOp.id required'],
    })
    // Read back from the source, since the time is set when the snapshot is written.
    const writtenAt = source.library().writtenAt
    expect((await source.inspect()).notes).toEqual([
      `Sync container at ${root}`,
      `Read at ${writtenAt} by the last sync pass.`,
      'protocol v1, 2 peer device(s).',
      '[mac:2] unknown device: 2 chunk(s), applied through seq 5, downloading',
      '[phone-1] Ada’s phone (ios): 2 chunk(s), applied through seq 5',
      '1 visible recording(s) from 2 merged.',
      '1 chunk(s) still downloading from iCloud.',
      'Malformed op: x.ndjson: SyncOp.id required',
    ])

    rmSync(root, { recursive: true })
    // A missing folder gives null as its count, unlike the 0 of one that wasn't read yet.
    expect(await source.inspect()).toMatchObject({
      ok: false,
      voiceMemoDomainFound: false,
      voiceMemoRecordCount: null,
      notes: [`Sync container missing: ${root}`],
    })
    // What it brought stays in the library.
    expect(await idsOf(source)).toEqual(['phone:a'])
  }))
