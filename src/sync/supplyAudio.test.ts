/*
 * Runs whole passes of `supplyAudio` on real files and a test index, then looks at what lies in
 * the shared folder. `take` makes the recordings, and `supply` fills in what the passes have in
 * common. Index and folder last through one test, so a second pass in it builds on what the first
 * one recorded.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { supplyAudio } from './supplyAudio.ts'

const DEVICE = 'mac:1'

let folder: string
let root: string
let index: ReturnType<typeof openTestIndex>

beforeEach(() => {
  folder = makeTempFolder('pellucrane-supply-')
  onTestFinished(() => removeFolder(folder))
  root = join(folder, 'shared')
  // A pass doesn't make the shared folder itself, and fails without it.
  mkdirSync(root)
  index = openTestIndex()
})

/** A recording of that size that takes no space. */
function take(sourceId: string, bytes: number, day = 1) {
  const audioPath = join(folder, `${sourceId.replace(':', '-')}.m4a`)
  // The id at the start makes the content recognizable; `truncateSync` then stretches the file
  // with zeros. A size below the id's length would cut the id.
  writeFileSync(audioPath, sourceId)
  truncateSync(audioPath, bytes)
  return { sourceId, audioPath, deviceId: 'takes', recordedAt: `2026-01-0${day}T10:00:00.000Z` }
}

const supply = (
  takes: ReturnType<typeof take>[],
  options: Partial<Omit<Parameters<typeof supplyAudio>[0], 'takes'>> = {},
) => supplyAudio({ root, deviceId: DEVICE, index, takes, ...options })
const shared = (...names: string[]) => join(root, 'audio', DEVICE, ...names)
const supplied = () =>
  readdirSync(shared())
    .filter((name) => name.endsWith('.m4a'))
    .sort()

// The limit is 200 bytes. In the first case `a` makes 150, `b` would make 250 and is passed over,
// `c` makes 160. In the third, `gone` has a place in the order but no recording, so `c` leads, and
// another 120 would make 240. In the last, `b` is asked for twice and keeps its first place; if
// the later one counted, `a` would go before it.
test.each<[string, [id: string, bytes: number][], string[], string[]]>([
  [
    'a smaller one goes in place of one that is too large',
    [
      ['a', 150],
      ['b', 100],
      ['c', 10],
    ],
    [],
    ['a', 'c'],
  ],
  [
    'the first goes however large it is',
    [
      ['a', 300],
      ['b', 10],
    ],
    [],
    ['a'],
  ],
  [
    'what is asked for goes first',
    [
      ['a', 120],
      ['b', 120],
      ['c', 120],
    ],
    ['gone', 'c'],
    ['c'],
  ],
  [
    'of two that are asked for, the first asked',
    [
      ['a', 120],
      ['b', 120],
      ['c', 120],
    ],
    ['b', 'a', 'b'],
    ['b'],
  ],
])('within the limits of a pass %s', async (_, sizes, priorityIds, expected) => {
  // `a` is the oldest and `reverse` puts it last, so the order has to come from the dates, not
  // from the list.
  const takes = sizes.map(([id, size], at) => take(`take:${id}`, size, at + 1)).reverse()
  const result = await supply(takes, { priorityIds: priorityIds.map((id) => `take:${id}`), byteLimit: 200 })
  expect(supplied()).toEqual(expected.map((id) => `take-${id}.m4a`))
  expect(result).toMatchObject({ supplied: expected.length, left: sizes.length - expected.length, failed: 0 })
})

test('each pass goes on where the last one stopped, until all is there', async () => {
  const takes = Array.from({ length: 30 }, (_, at) => take(`take:${at}`, 10))
  const reports: unknown[] = []
  const onProgress = (progress: unknown) => reports.push(progress)
  // The default limit of 25 files ends this pass; 250 bytes are far from the byte limit.
  expect(await supply(takes, { onProgress })).toEqual({ supplied: 25, bytes: 250, left: 5, failed: 0 })
  // One report comes before the first copy, then one after each of the 25.
  expect(reports).toHaveLength(26)
  expect(reports.at(-1)).toEqual({ filesDone: 25, filesTotal: 25, bytesDone: 250, bytesTotal: 250 })
  expect(await supply(takes)).toEqual({ supplied: 5, bytes: 50, left: 0, failed: 0 })
  expect(await supply(takes)).toEqual({ supplied: 0, bytes: 0, left: 0, failed: 0 })
})

test('the phone gets a copy with its facts beside it, and nothing that befalls it reaches the recording here', async () => {
  const recording = take('rec:1', 20)
  // Named like a half-made copy of this very recording; leftovers go only for recordings that the
  // pass takes.
  const leftover = shared('rec-1.m4a.tmp-77-1')
  mkdirSync(shared(), { recursive: true })
  writeFileSync(leftover, 'half')
  await supply([recording], { evictable: false })
  expect(readdirSync(shared()).sort()).toEqual(['rec-1.m4a', 'rec-1.meta.json'])
  expect(JSON.parse(readFileSync(shared('rec-1.meta.json'), 'utf8'))).toEqual({
    sourceId: 'rec:1',
    ownerDeviceId: DEVICE,
    suppliedAt: expect.any(String),
    sizeBytes: 20,
    evictable: false,
  })
  writeFileSync(shared('rec-1.m4a'), '')
  // The write above goes into the existing file, so a hard link would have emptied the recording,
  // too. After the id only zeros follow.
  expect(readFileSync(recording.audioPath, 'utf8')).toMatch(/^rec:1/)
})

test('a copy is made again when the recording changed or the phone removed it, not when iCloud put it away', async () => {
  const recording = take('take:1', 20)
  const copy = shared('take-1.m4a')
  const again = async () => (await supply([recording])).supplied
  expect(await again()).toBe(1)
  // A placeholder's name is read as that of the file behind it, so the copy still counts as there.
  renameSync(copy, shared('.take-1.m4a.icloud'))
  expect(await again()).toBe(0)
  // Now the index alone knows of the copy, and that isn't enough.
  renameSync(shared('.take-1.m4a.icloud'), join(folder, 'removed'))
  expect(await again()).toBe(1)
  // The index has noted 20 bytes, so 30 makes the recording owed again although its copy is there.
  truncateSync(recording.audioPath, 30)
  expect(await again()).toBe(1)
  // iCloud may have put the recording itself away, too: its copy is all there is then.
  truncateSync(recording.audioPath, 0)
  expect(await again()).toBe(0)
  expect(readFileSync(copy)).toHaveLength(30)
})

test('what fails is owed still, and other devices’ recordings are theirs to supply', async () => {
  const mine = take('take:1', 10)
  const takes = [mine, { ...take('rec:2', 10), deviceId: 'container' }]
  // A file can't be renamed onto a folder, so this fails after the temporary copy was written, and
  // that has to be gone afterwards.
  mkdirSync(shared('take-1.m4a'), { recursive: true })
  // `rec:2` is in none of the numbers, not even in `left`.
  expect(await supply(takes)).toEqual({ supplied: 0, bytes: 0, left: 0, failed: 1 })
  expect(readdirSync(shared())).toEqual(['take-1.m4a'])
  renameSync(root, join(folder, 'moved away'))
  expect(await supply(takes)).toMatchObject({ failed: 1 })
  // The root is checked before the audio folder is made; a recursive `mkdirSync` would otherwise
  // bring it back.
  expect(existsSync(root)).toBe(false)
})
