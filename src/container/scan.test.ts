/*
 * Runs scanContainer over real files in a temporary folder and checks what it reports: the ops in
 * order, gaps, refused lines, how far each device's log reaches, and progress. The tests lay out
 * their files through `put` and then scan, so listing, reading and counting are exercised
 * together. The line that runs through them is that an op can be read without the log being
 * claimed complete up to it.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { serializeChunk } from '../shared/syncChunk.ts'
import type { SyncOp } from '../shared/syncOp.ts'
import { formatSeq16 } from './paths.ts'
import { type ScanProgress, scanContainer } from './scan.ts'

const PHONE = 'phone-1'

/**
 * Both ends are included: ops(4, 5) has length 5 - 4 + 1 = 2 and holds seq 4 and 5. The deviceId
 * stays PHONE even where a test puts the chunk into another device's folder.
 */
const ops = (from: number, through: number): SyncOp[] =>
  Array.from({ length: through - from + 1 }, (_, at) => ({
    id: `${PHONE}:${from + at}`,
    deviceId: PHONE,
    seq: from + at,
    timestamp: '2026-03-01T10:00:00.000Z',
    type: 'note.set',
    sourceId: 'phone:a',
    payload: { note: 'höher' },
  }))

const seqs = (scanned: SyncOp[]) => scanned.map(({ seq }) => seq)

/** Lends the folder's root and a way to put a file there. */
const inContainer = (work: (root: string, put: (path: string, text?: string) => void) => void) =>
  withTempFolder('pellucrane-test-', (root) =>
    work(root, (path, text = '') => {
      mkdirSync(dirname(join(root, path)), { recursive: true })
      writeFileSync(join(root, path), text)
    }),
  )

const chunk = (firstSeq: number) => `devices/${PHONE}/ops/${formatSeq16(firstSeq)}.ndjson`
/**
 * The chunk that starts at 4 becomes `devices/phone-1/ops/.0000000000000004.ndjson.icloud`.
 */
const placeholder = (path: string) => join(dirname(path), `.${path.split('/').at(-1)}.icloud`)

// The last column lists the seqs still read from the middle chunk. Cutting one character takes
// only the line feed, so 4 and 5 both parse; cutting nine reaches into the JSON of the second line
// and leaves 4 alone.
test.each([
  ['without its bytes', chunk(4), '', []],
  ['only as a placeholder', placeholder(chunk(4)), 'bplist00', []],
  ['without its last line feed', chunk(4), serializeChunk(ops(4, 5)).slice(0, -1), [4, 5]],
  ['cut off inside its last line', chunk(4), serializeChunk(ops(4, 5)).slice(0, -9), [4]],
])(
  'a chunk that is here %s is a gap: what follows counts, but the log is claimed only up to it',
  (_, path, text, read) =>
    inContainer((root, put) => {
      put(chunk(1), serializeChunk(ops(1, 3)))
      put(path, text)
      put(chunk(6), serializeChunk(ops(6, 8)))
      const scan = scanContainer(root)
      // Ops up to 8 were read, yet throughSeq is 3, because completePrefix stops before the first
      // incomplete chunk.
      expect(scan.devices).toMatchObject([{ deviceId: PHONE, info: null, throughSeq: 3, hasGap: true }])
      expect(scan.gaps).toEqual([chunk(4)])
      expect(scan.malformed).toEqual([])
      expect(seqs(scan.ops)).toEqual([1, 2, 3, ...read, 6, 7, 8])
    }),
)

test('a checkpoint that isn’t here is named, and takes nothing from how far the log is', () =>
  inContainer((root, put) => {
    const checkpoint = `devices/${PHONE}/checkpoint/log.ndjson`
    // Without text, `put` writes an empty file, which counts as not yet arrived. Only the chunks
    // under `ops` decide hasGap and throughSeq.
    put(checkpoint)
    put(chunk(4), serializeChunk(ops(4, 5)))
    expect(scanContainer(root)).toMatchObject({
      gaps: [checkpoint],
      devices: [{ throughSeq: 5, hasGap: false }],
    })
  }))

test('a refused line is named, and the rest of its chunk counts', () =>
  inContainer((root, put) => {
    const [first, second, third] = serializeChunk(ops(1, 3)).split('\n')
    // Drops the milliseconds from the second op's timestamp, which is enough to have that line
    // refused.
    put(chunk(1), `${first}\n${second?.replace('00.000Z', '00Z')}\n${third}\n`)
    const scan = scanContainer(root)
    expect(seqs(scan.ops)).toEqual([1, 3])
    expect(scan).toMatchObject({ gaps: [], devices: [{ throughSeq: 3, hasGap: false }] })
    expect(scan.malformed).toEqual([`${chunk(1)}: Invalid SyncOp.timestamp: 2026-03-01T10:00:00Z`])
  }))

test('every device is read in order, its checkpoint first, and nothing that is no chunk', () =>
  inContainer((root, put) => {
    const info = { deviceId: 'mac:1', name: 'Mac', mood: 'calm' }
    put('manifest.json', '{"protocolVersion": 1}')
    put('devices/mac:1/info.json', JSON.stringify(info))
    put('devices/mac:1/ops/late.ndjson', serializeChunk(ops(20, 21)))
    put(chunk(1), serializeChunk(ops(1, 2)))
    put(`devices/${PHONE}/checkpoint/a.ndjson`, serializeChunk(ops(10, 10)))
    put(`devices/${PHONE}/checkpoint/meta.json`, '{}')
    put(`devices/${PHONE}/info.json`, '{"name')
    put(`devices/${PHONE}/ops/notes.txt`, 'x')
    // This and the next two are passed over for their names: a leading dot on the file, a leading
    // dot on the folder, a backslash in the folder.
    put(`devices/${PHONE}/ops/.${formatSeq16(9)}.ndjson.77.1.tmp`, serializeChunk(ops(9, 9)))
    put('devices/.hidden/ops/1.ndjson', serializeChunk(ops(30, 30)))
    put('devices/no\\name/ops/1.ndjson', serializeChunk(ops(31, 31)))
    put('devices/file', 'x')
    const progress: ScanProgress[] = []
    const scan = scanContainer(root, { onProgress: (report) => progress.push(report) })
    expect(seqs(scan.ops)).toEqual([20, 21, 10, 1, 2])
    // The checkpoint's seq 10 doesn't raise the phone's throughSeq, which stays 2, and its cut-off
    // info.json reads as null.
    expect(scan.devices.map((device) => [device.deviceId, device.info, device.throughSeq])).toEqual([
      ['mac:1', info, 21],
      [PHONE, null, 2],
    ])
    expect(scan.protocolVersion).toBe(1)
    // The first report comes before any reading. The total of 3 is two ops chunks and one
    // checkpoint; manifest and info files aren't counted.
    expect(progress).toEqual([0, 1, 2, 3].map((filesRead) => ({ filesRead, filesTotal: 3 })))
  }))

test('an empty folder and a missing one hold nothing', () =>
  inContainer((root) => {
    for (const place of [root, join(root, 'gone')]) {
      expect(scanContainer(place)).toMatchObject({ protocolVersion: null, devices: [], ops: [], gaps: [] })
    }
  }))

test('a folder that can’t be read doesn’t pass for an empty one', () =>
  inContainer((root, put) => {
    // Listing a plain file fails with ENOTDIR, and only ENOENT is taken for "no devices".
    put('devices', 'no folder')
    expect(() => scanContainer(root)).toThrow('ENOTDIR')
  }))
