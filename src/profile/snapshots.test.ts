import fs, {
  existsSync,
  mkdirSync,
  readdirSync,
  renameSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { dirname, join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { useStandIns } from '../../test/standIns.ts'
import { CURRENT_SCHEMA_VERSION } from '../database/migrations.ts'
import { openWorkbenchIndex } from '../database/open.ts'
import { getTitleSuggestion, updateUserTitle } from '../database/titleSuggestions.ts'
import { withIndex, withIndexAt } from '../database/withIndex.ts'
import { isDriveAway } from '../filesystem/driveAway.ts'
import { readJsonFile, writeJsonFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_HOME, WORKBENCH_INDEX_DB_PATH } from '../filesystem/paths.ts'
import { shownMessage } from '../filesystem/shownMessage.ts'
import { removeFolder } from '../filesystem/tempFolder.ts'
import { pretendPlatform } from '../runtime/hostPlatform.ts'
import { resetSettingsCache, writeSettings } from '../settings/settings.ts'
import type { SnapshotSummary } from '../shared/snapshots.ts'
import { linkTree } from './linkTree.ts'
import { restoreSnapshot } from './restore.ts'
import { SnapshotNotFoundError } from './snapshotManifest.ts'
import {
  DEFAULT_SNAPSHOTS_DIR,
  deleteSnapshot,
  isAutomaticSnapshotDue,
  listSnapshots,
  saveSnapshot,
  takeAutomaticSnapshotIfDue,
} from './snapshots.ts'

const HOUR_MS = 3_600_000
const now = new Date('2026-03-10T12:00:00.000Z')
const ago = (ms: number) => new Date(now.getTime() - ms)

beforeEach(() => {
  removeFolder(WORKBENCH_HOME)
  resetSettingsCache()
})

function put(...names: string[]) {
  for (const name of names) {
    const path = join(WORKBENCH_HOME, name)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, name)
  }
}

const inSnapshot = (id: string, ...names: string[]) => join(DEFAULT_SNAPSHOTS_DIR, id, ...names)
const manifestOf = (id: string) => readJsonFile(inSnapshot(id, 'manifest.json')) as Record<string, unknown>

test('a snapshot holds all that cannot be made again, and its sound takes no space', async () => {
  // What is written stays in the log for as long as somebody has the index open.
  const index = openWorkbenchIndex(WORKBENCH_INDEX_DB_PATH)
  onTestFinished(() => void index.close())
  updateUserTitle(index, 'memo', 'Harbour')
  writeSettings({ autoPlayOnClick: true })
  put('takes/take-1.m4a', 'takes/take-1.meta.json', 'takes/.take-2.part.wav', 'takes/take-3.m4a.tmp-7')
  put('takes/take-1.meta.json.77.tmp', 'audio/phone/a.m4a', 'models/title.gguf', 'cache/peaks', 'backups/old')
  const { id, bytes } = await saveSnapshot({ now })

  expect(readdirSync(inSnapshot(id), { recursive: true }).sort()).toEqual([
    'audio',
    'audio/phone',
    'audio/phone/a.m4a',
    'index',
    'index/index.sqlite',
    'manifest.json',
    'settings.json',
    'takes',
    'takes/take-1.m4a',
    'takes/take-1.meta.json',
  ])
  const links = ['takes/take-1.m4a', 'takes/take-1.meta.json'].map(
    (name) => statSync(inSnapshot(id, name)).nlink,
  )
  expect(links).toEqual([2, 1])
  const copied = withIndexAt(inSnapshot(id, 'index/index.sqlite'))
  expect(copied((index) => getTitleSuggestion(index, 'memo')?.suggestedTitle)).toBe('Harbour')
  const sound = { files: 1, bytes: 17, linked: 1, copied: 0 }
  expect(manifestOf(id)).toEqual({
    format: 3,
    id: '2026-03-10T12-00-00.000Z',
    createdAt: '2026-03-10T12:00:00.000Z',
    kind: 'manual',
    reason: 'manual',
    appVersion: expect.any(String),
    schemaVersion: CURRENT_SCHEMA_VERSION,
    home: WORKBENCH_HOME,
    files: ['index/index.sqlite', 'settings.json'].map((name) => ({ name, bytes: expect.any(Number) })),
    absent: ['sync-identity.json', 'sync-library.json', 'telemetry.json'],
    audio: sound,
    snippets: { files: 0, bytes: 0, linked: 0, copied: 0 },
    takes: { files: 2, bytes: 38, linked: 1, copied: 1 },
  })
  expect(bytes).toBeGreaterThan(statSync(inSnapshot(id, 'index/index.sqlite')).size)
})

const { link } = fs.promises

/** Until the test ends. */
function linkBy(way: typeof link) {
  const use = (next: typeof link) => {
    fs.promises.link = next
    syncBuiltinESMExports()
  }
  use(way)
  onTestFinished(() => use(link))
}

test('a take whose encode ends meanwhile is in the snapshot', async () => {
  put('takes/take-1.wav', 'takes/take-2.m4a')
  linkBy(async (from, to) => {
    const wav = join(WORKBENCH_HOME, 'takes/take-1.wav')
    if (existsSync(wav)) renameSync(wav, wav.replace('.wav', '.m4a'))
    return link(from, to)
  })
  const { id } = await saveSnapshot()
  expect(readdirSync(inSnapshot(id, 'takes'))).toEqual(['take-1.m4a', 'take-2.m4a'])
  expect(manifestOf(id).takes).toMatchObject({ files: 2, linked: 2 })
})

test('where files cannot be linked, they are copied', async () => {
  put('takes/take-1.m4a')
  linkBy(() => Promise.reject(new Error('EXDEV: cross-device link not permitted')))
  const { id } = await saveSnapshot()
  expect(manifestOf(id).takes).toMatchObject({ linked: 0, copied: 1 })
  expect(statSync(inSnapshot(id, 'takes/take-1.m4a'))).toMatchObject({ nlink: 1, size: 16 })
})

test('a file that can’t be copied is no saved one', async () => {
  put('takes/take-1.m4a', 'copy/take-2.m4a')
  // Nothing lies behind the name, and yet it’s taken.
  symlinkSync('nowhere', join(WORKBENCH_HOME, 'copy/take-1.m4a'))
  const copied = linkTree(join(WORKBENCH_HOME, 'takes'), join(WORKBENCH_HOME, 'copy'))
  await expect(copied).rejects.toThrow('EEXIST')
})

test('a snapshot never takes the last room, which the user’s own changes need', async () => {
  withIndex((index) => updateUserTitle(index, 'memo', 'Harbour'))
  const { size } = statSync(WORKBENCH_INDEX_DB_PATH)
  const { statfsSync } = fs
  const leave = (bytes: number) => {
    fs.statfsSync = (() => ({ bavail: bytes, bsize: 1 })) as unknown as typeof statfsSync
    syncBuiltinESMExports()
  }
  onTestFinished(() => {
    fs.statfsSync = statfsSync
    syncBuiltinESMExports()
  })
  leave(size + 1000)
  const refusal = await saveSnapshot().catch((error) => error)
  expect(shownMessage(refusal)).toBe('The disk is full.')
  expect(readdirSync(DEFAULT_SNAPSHOTS_DIR)).toEqual([])
  leave(2 * size + 2 ** 21)
  await saveSnapshot()
  expect(listSnapshots()).toHaveLength(1)
})

test('snapshots saved in one instant are two, and other folders are none', async () => {
  const saved = await Promise.all([saveSnapshot({ now }), saveSnapshot({ now })])
  expect(saved.map(({ id }) => id)).toEqual(['2026-03-10T12-00-00.000Z', '2026-03-10T12-00-00.000Z-2'])
  put('snapshots/notes/song.txt', 'snapshots/broken/manifest.json')
  const [first, second] = saved.map(({ id }) => id)
  writeJsonFile(inSnapshot(first ?? '', 'manifest.json'), { ...manifestOf(first ?? ''), schemaVersion: 999 })
  expect(listSnapshots().map(({ id, restorable }) => [id, restorable])).toEqual([
    [second, true],
    [first, false],
  ])
  for (const id of ['notes', '..', '.', '', '../snapshots', '.hidden', 'gone']) {
    await expect(deleteSnapshot(id)).rejects.toThrow(SnapshotNotFoundError)
  }
  await deleteSnapshot(first ?? '')
  expect(listSnapshots().map(({ id }) => id)).toEqual([second])
})

test('what the other product saved in the same folder is no snapshot here, while any other home’s is', async () => {
  const { id } = await saveSnapshot({ now })
  for (const home of ['PelluCrane', 'PelluCrane Pro', 'Another']) {
    const manifest = { ...manifestOf(id), home: `/Users/ada/Library/Application Support/${home}` }
    writeJsonFile(inSnapshot(home.replace(' ', '-'), 'manifest.json'), manifest)
  }
  expect(listSnapshots().map((snapshot) => snapshot.id)).toEqual(['PelluCrane', 'Another', id])
  await expect(deleteSnapshot('PelluCrane-Pro')).rejects.toThrow('No snapshot PelluCrane-Pro')
  await expect(restoreSnapshot('PelluCrane-Pro')).rejects.toThrow('No snapshot PelluCrane-Pro')
  expect(existsSync(inSnapshot('PelluCrane-Pro'))).toBe(true)
})

test.each([
  ['without any', [], true],
  ['23 hours after the user saved one', [ago(23 * HOUR_MS)], false],
  ['a day after the last one', [ago(24 * HOUR_MS), ago(99 * HOUR_MS)], false],
  ['an instant later', [ago(24 * HOUR_MS + 1)], true],
  ['where the clock was wrong once', [ago(-9999 * HOUR_MS), ago(25 * HOUR_MS)], true],
])('%s, the day’s snapshot is due: %#', (_, times, due) => {
  const snapshots = times.map((time) => ({ createdAt: time.toISOString() }) as SnapshotSummary)
  expect(isAutomaticSnapshotDue(snapshots, now)).toBe(due)
})

test('a start saves the day’s snapshot and keeps a week of them, all that the user saved, and what Start over took', async () => {
  expect(await takeAutomaticSnapshotIfDue()).toBeNull()
  withIndex((index) => updateUserTitle(index, 'memo', 'Harbour'))
  const { id } = await saveSnapshot({ now: ago(999 * HOUR_MS) })
  await saveSnapshot({ reason: 'before-start-over', now: ago(998 * HOUR_MS) })
  const manifest = manifestOf(id)
  for (let day = 12; day > 3; day--) {
    const createdAt = ago(day * 24 * HOUR_MS).toISOString()
    const reason = day % 2 ? 'daily' : 'before-restore'
    writeJsonFile(inSnapshot(`day-${day}`, 'manifest.json'), {
      ...manifest,
      createdAt,
      reason,
      kind: 'automatic',
    })
  }
  // Left by saves that were killed; the newer one may still go on.
  put('snapshots/.2026-01-01T10-00-00.000Z.partial/takes/a', 'snapshots/.2026-03-10T10-00-00.000Z.partial/b')
  const saved = await takeAutomaticSnapshotIfDue(undefined, now)
  expect(saved).toMatchObject({ kind: 'automatic', reason: 'daily' })
  const reasons = listSnapshots().map(({ reason }) => reason)
  expect(reasons.slice(7)).toEqual(['before-start-over', 'manual'])
  expect(readdirSync(DEFAULT_SNAPSHOTS_DIR).filter((name) => name.startsWith('.'))).toEqual([
    '.2026-03-10T10-00-00.000Z.partial',
  ])
  expect(await takeAutomaticSnapshotIfDue(undefined, now)).toBeNull()

  const made = join(WORKBENCH_HOME, 'new', 'snapshots')
  const cannotBeMade = join(WORKBENCH_INDEX_DB_PATH, 'snapshots')
  const folders = [
    [made, made],
    ['/Volumes/drive that is away/snapshots', DEFAULT_SNAPSHOTS_DIR],
    [cannotBeMade, DEFAULT_SNAPSHOTS_DIR],
  ] as const
  for (const [day, [snapshotFolderPath, folder]] of folders.entries()) {
    writeSettings({ snapshotFolderPath })
    const next = await takeAutomaticSnapshotIfDue(undefined, ago(-25 * (day + 1) * HOUR_MS))
    expect(listSnapshots(folder)[0]).toEqual(next)
  }
})

test('of two Macs that keep their snapshots in one folder, each saves its own every day, and keeps a week of them', async () => {
  const { answer } = useStandIns()
  pretendPlatform('darwin')
  onTestFinished(() => pretendPlatform())
  withIndex((index) => updateUserTitle(index, 'memo', 'Harbour'))
  const macs = ['4D1A0F5C-93B2-5E7A-8C46-21F0B7E9D3A8', '7B20C1E4-05D9-5A3F-9E17-C4A86D0F2B31']
  for (let day = 9; day > 0; day--) {
    for (const hardwareId of macs) {
      answer('ioreg', `"IOPlatformUUID" = "${hardwareId}"`)
      expect(await takeAutomaticSnapshotIfDue(undefined, ago(day * 25 * HOUR_MS))).not.toBeNull()
      expect(await takeAutomaticSnapshotIfDue(undefined, ago(day * 25 * HOUR_MS))).toBeNull()
    }
  }
  const owners = listSnapshots().map(({ macId }) => macId)
  expect(new Set(owners).size).toBe(2)
  for (const owner of owners) expect(owners.filter((macId) => macId === owner)).toHaveLength(7)
})

test('a drive is away when it can’t be looked at, or has no folder but the empty one that it left on the Mac’s own disk', () => {
  const folders = join(WORKBENCH_HOME, 'folders')
  put('folders/left/snapshots/old')
  symlinkSync('/', join(folders, 'Macintosh HD'))
  expect(isDriveAway(join(folders, 'gone', 'snapshots'), folders)).toBe(true)
  expect(isDriveAway(join(folders, 'left', 'snapshots'), folders)).toBe(true)
  // A name that no file system can look up stands for any other failure to.
  expect(isDriveAway(join(folders, 'x'.repeat(300), 'snapshots'), folders)).toBe(true)
  expect(isDriveAway(join(folders, 'Macintosh HD', 'snapshots'), folders)).toBe(false)
  expect(isDriveAway(join(WORKBENCH_HOME, 'snapshots'), folders)).toBe(false)
  // A file system of its own, on any machine.
  expect(isDriveAway('/dev/snapshots', '/')).toBe(false)
})

test('automatic snapshots from a day when the clock was ahead go before all others, and never keep out the new one', async () => {
  withIndex((index) => updateUserTitle(index, 'memo', 'Harbour'))
  const { id } = await saveSnapshot({ now: ago(-9999 * HOUR_MS) })
  const manifest = manifestOf(id)
  for (const day of [-5003, -5002, -5001, 5, 4, 3, 2, 1]) {
    const createdAt = ago(day * 25 * HOUR_MS).toISOString()
    writeJsonFile(inSnapshot(`day${day}`, 'manifest.json'), { ...manifest, createdAt, kind: 'automatic' })
  }
  const saved = await takeAutomaticSnapshotIfDue(undefined, now)
  const kept = [saved?.id, 'day1', 'day2', 'day3', 'day4', 'day5']
  expect(listSnapshots().map((snapshot) => snapshot.id)).toEqual(['day-5003', id, ...kept])
})

test('a save that fails leaves nothing, and snapshots never lie in what they hold', async () => {
  put('takes/take-1.m4a', 'index/index.sqlite')
  await expect(saveSnapshot()).rejects.toThrow('file is not a database')
  expect(readdirSync(DEFAULT_SNAPSHOTS_DIR)).toEqual([])
  const root = join(WORKBENCH_HOME, 'takes', 'snapshots')
  await expect(saveSnapshot({ root })).rejects.toThrow('Choose another folder')
  expect(readdirSync(dirname(root))).toEqual(['take-1.m4a'])
})
