/*
 * Runs restores of saved snapshots on a profile folder on disk and compares what is there before
 * and after. Most tests build one state, save it, change it, restore, and then hold what
 * `profile()` reads against the files and title they expect. Settings are also held in a cache, so
 * whoever swaps the folder by hand has to reset that too. A restore also saves what it replaces,
 * and several tests restore that second snapshot to show that the way back works.
 */
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { leftAtChanges } from '../../test/leftAtChanges.ts'
import { syncDeviceId } from '../container/identity.ts'
import { CURRENT_SCHEMA_VERSION } from '../database/migrations.ts'
import { openWorkbenchIndex } from '../database/open.ts'
import { listAnnouncedSourceIds, markAnnounced } from '../database/outbox.ts'
import { setUserVersion } from '../database/runMigrations.ts'
import { getTitleSuggestion, updateUserTitle } from '../database/titleSuggestions.ts'
import { withIndex } from '../database/withIndex.ts'
import { readJsonFile, writeJsonFile } from '../filesystem/jsonFile.ts'
import {
  WORKBENCH_HOME,
  WORKBENCH_INDEX_DB_PATH,
  WORKBENCH_RESTORE_DIR,
  WORKBENCH_SETTINGS_PATH,
} from '../filesystem/paths.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { readSettings, resetSettingsCache, writeSettings } from '../settings/settings.ts'
import { finishRestore } from './replaceProfile.ts'
import { ProfileInUseError, restoreSnapshot } from './restore.ts'
import { SnapshotTooNewError } from './snapshotManifest.ts'
import {
  DEFAULT_SNAPSHOTS_DIR,
  listSnapshots,
  pruneAutomaticSnapshots,
  saveSnapshot,
  takeAutomaticSnapshotIfDue,
} from './snapshots.ts'

// Settings read earlier would outlive the folder they came from, so the cache goes with it.
beforeEach(() => {
  removeFolder(WORKBENCH_HOME)
  resetSettingsCache()
})

function put(files: Record<string, string>) {
  for (const [name, text] of Object.entries(files)) {
    const path = join(WORKBENCH_HOME, name)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, text)
  }
}

/**
 * The title of 'memo' stands for the whole index: `profile()` reads it back to tell which index is
 * in place.
 */
const call = (title: string) => withIndex((index) => updateUserTitle(index, 'memo', title))

/** All of the profile that a restore is about. */
function profile() {
  // Folders such as 'audio/phone' have no dot and drop out here, else reading them as files would
  // fail. Lock files drop out by their ending. A hidden 'takes/.take-0a.part.wav' still matches,
  // since the dot may follow the slash at once.
  const files = readdirSync(WORKBENCH_HOME, { recursive: true, encoding: 'utf8' })
    .filter((name) => /^(audio|snippets|takes|settings|sync|telemetry)[^.]*\..*(?<!lock)$/.test(name))
    .sort()
    .map((name) => [name, readFileSync(join(WORKBENCH_HOME, name), 'utf8')])
  // The index is compared by what it answers, not by its bytes. Without a row for 'memo' the title
  // is undefined.
  const title = withIndex((index) => getTitleSuggestion(index, 'memo')?.suggestedTitle)
  return { title, ...Object.fromEntries(files) }
}

function makeTuesday() {
  call('Tuesday')
  writeSettings({ appleNotesFolder: 'Tuesday' })
  put({
    'telemetry.json': '{}',
    'audio/phone/a.m4a': 'sound',
    'takes/take-1.m4a': 'one',
    'takes/take-1.meta.json': '{"title":"Tuesday"}',
    'takes/take-2.m4a': 'two',
  })
}

/**
 * Differs from Tuesday in each way a restore must handle: title, settings and the text of take-1
 * are changed, telemetry.json and take-2 are gone, and an identity, a phone recording, a clip and
 * take-3 are new. The sound of a.m4a and take-1 stays the same.
 */
function makeFriday() {
  call('Friday')
  writeSettings({ appleNotesFolder: 'Friday' })
  rmSync(join(WORKBENCH_HOME, 'telemetry.json'))
  rmSync(join(WORKBENCH_HOME, 'takes/take-2.m4a'))
  put({
    'sync-identity.json': '{"syncDeviceId":"mac:1"}',
    'audio/phone/b.m4a': 'new sound',
    'snippets/snip-1.m4a': 'clip',
    'takes/take-1.meta.json': '{"title":"Friday"}',
    'takes/take-3.m4a': 'three',
  })
}

/** What stays when Tuesday's snapshot is restored: sound that it doesn't hold, and what this Mac is called. */
const MADE_SINCE = {
  'sync-identity.json': '{"syncDeviceId":"mac:1"}',
  'audio/phone/b.m4a': 'new sound',
  'snippets/snip-1.m4a': 'clip',
  'takes/take-3.m4a': 'three',
}

test('wherever a restore is killed, the next start has the old profile or the restored one, and can go back', async () => {
  makeTuesday()
  const tuesday = profile()
  const { id } = await saveSnapshot()
  makeFriday()
  const friday = profile()

  // Each entry of `left` is a copy of the home as a kill at that moment would have left it, in the
  // order of the changes.
  const left = await leftAtChanges(WORKBENCH_HOME, () => restoreSnapshot(id))
  const restored = { ...tuesday, ...MADE_SINCE }
  expect(profile()).toEqual(restored)
  const outcomes: string[] = []
  for (const home of left) {
    removeFolder(WORKBENCH_HOME)
    cpSync(home, WORKBENCH_HOME, { recursive: true })
    // Without this, the settings of the round before would be read for the home just copied in.
    resetSettingsCache()
    finishRestore()
    const now = profile()
    expect([restored, friday]).toContainEqual(now)
    // Holds for both outcomes: without a plan the prepared profile is dropped, with one it's
    // carried out and the folder discarded after.
    expect(existsSync(WORKBENCH_RESTORE_DIR)).toBe(false)
    outcomes.push(now.title)
  }
  // The outcome turns once and never back: kills before the plan is written give Friday, later
  // ones Tuesday. The minimum counts make sure that kills on both sides of that point were tried.
  expect(outcomes.join(' ')).toMatch(/^(Friday ){20,}(Tuesday ?){10,}$/)
  const before = listSnapshots().find(({ reason }) => reason === 'before-restore')
  await restoreSnapshot(before?.id ?? '')
  // Going back takes telemetry.json away again, as Friday had none, but keeps take-2: only sound
  // that a snapshot lacks stays.
  expect(profile()).toEqual({ ...friday, 'takes/take-2.m4a': 'two' })
})

test('what no snapshot holds stays: a take that a crash left unsaved, and where the snapshots are', async () => {
  call('Tuesday')
  const folder = makeTempFolder('pellucrane-snapshots-')
  // Saved before the settings name the folder, so the snapshot knows nothing of it and the setting
  // has to come from the present profile.
  const { id } = await saveSnapshot({ root: folder })
  writeSettings({ snapshotFolderPath: folder })
  put({ 'takes/.take-0a.part.wav': 'half a take', 'takes/take-0a.meta.json': '{"parentSourceId":"memo"}' })
  put({ 'takes/.take-0a.part.m4a': 'of no use', 'takes/take-0b.m4a': 'later' })
  const { before } = await restoreSnapshot(id)
  expect(profile()).toMatchObject({
    'takes/.take-0a.part.wav': 'half a take',
    'takes/take-0a.meta.json': '{"parentSourceId":"memo"}',
  })
  // `toMatchObject` lets further files pass, so only this exact list shows that the unfinished
  // .m4a is gone while the .wav stays.
  expect(readdirSync(join(WORKBENCH_HOME, 'takes')).sort()).toEqual([
    '.take-0a.part.wav',
    'take-0a.meta.json',
    'take-0b.m4a',
  ])
  expect(readSettings()).toEqual({ snapshotFolderPath: folder })

  // Also where the restored settings name one, and there is none now.
  const { id: withFolder } = await saveSnapshot()
  // The reverse case: the snapshot names a folder and the present settings don't. Neither that
  // folder nor 'Later' may be left afterwards.
  writeSettings({ snapshotFolderPath: null, appleNotesFolder: 'Later' })
  await restoreSnapshot(withFolder, { root: folder })
  expect(readSettings()).toEqual({})
  expect(listSnapshots(folder).map((snapshot) => snapshot.id)).toContain(before.id)
  removeFolder(folder)
})

test('a restore that cannot be done changes nothing', async () => {
  makeTuesday()
  const { id } = await saveSnapshot()
  const newer = await saveSnapshot()
  const manifest = join(DEFAULT_SNAPSHOTS_DIR, newer.id, 'manifest.json')
  // One above the current schema version is enough for the snapshot to count as too new.
  writeJsonFile(manifest, {
    ...(readJsonFile(manifest) as object),
    schemaVersion: CURRENT_SCHEMA_VERSION + 1,
  })
  makeFriday()
  const friday = profile()
  const count = listSnapshots().length
  await expect(restoreSnapshot(newer.id)).rejects.toThrow(SnapshotTooNewError)
  // The refusal comes before the present profile is saved, so no further snapshot appears.
  expect(listSnapshots()).toHaveLength(count)

  // A damaged one is found out before anything is replaced.
  writeFileSync(join(DEFAULT_SNAPSHOTS_DIR, id, 'index/index.sqlite'), 'no index')
  await expect(restoreSnapshot(id)).rejects.toThrow()
  expect(profile()).toEqual(friday)
  expect(existsSync(WORKBENCH_RESTORE_DIR)).toBe(false)
})

test.each([
  ['is none any more', () => Buffer.from('no index')],
  ['lost its end', (index: Buffer) => index.subarray(0, index.length / 2)],
])('with an index that %s, the user goes back to a whole one, and no sound is lost', async (_, damage) => {
  makeTuesday()
  const tuesday = profile()
  const { id } = await saveSnapshot()
  makeFriday()
  // The title is split off because it lives in the index, which is damaged next; only the files
  // can come back.
  const { title, ...friday } = profile()
  const damaged = damage(readFileSync(WORKBENCH_INDEX_DB_PATH))
  writeFileSync(WORKBENCH_INDEX_DB_PATH, damaged)
  // Saving by itself refuses a damaged index, while the restore below must still get through and
  // keep the damaged bytes.
  await expect(saveSnapshot()).rejects.toThrow(/database/)

  const { before } = await restoreSnapshot(id)
  expect(profile()).toEqual({ ...tuesday, ...MADE_SINCE })
  expect(before.isIndexDamaged).toBe(true)
  expect(readFileSync(join(DEFAULT_SNAPSHOTS_DIR, before.id, 'damaged/index.sqlite'))).toEqual(damaged)
  // `before` holds the only copy of those bytes and is restored next, so pruning must leave it.
  expect(await pruneAutomaticSnapshots(DEFAULT_SNAPSHOTS_DIR, 0)).toEqual([])
  await restoreSnapshot(before.id)
  expect(profile()).toEqual({ title: undefined, ...friday, 'takes/take-2.m4a': 'two' })
})

test('no to reports, said since, stays no', async () => {
  writeSettings({ diagnosticsEnabled: true, autoPlayOnClick: true })
  const { id } = await saveSnapshot()
  const no = { diagnosticsEnabled: false, usageAnalyticsEnabled: false }
  // Only the refusals outlast the restore; autoPlayOnClick goes back to true. The snapshot never
  // held usageAnalyticsEnabled, and its false stays too.
  writeSettings({ ...no, autoPlayOnClick: false })
  await restoreSnapshot(id)
  expect(readSettings()).toEqual({ ...no, autoPlayOnClick: true })
})

test('a snapshot that is being restored is not cleared away for the day’s new one', async () => {
  makeTuesday()
  const tuesday = profile()
  const old = new Date('2026-01-01')
  const { id } = await saveSnapshot({ reason: 'daily', now: old })
  // Days 2 to 8 make seven copies, so with the first there are eight daily snapshots, and the one
  // to be restored is the oldest.
  for (let day = 2; day < 9; day++) {
    const copy = join(DEFAULT_SNAPSHOTS_DIR, `day-${day}`)
    cpSync(join(DEFAULT_SNAPSHOTS_DIR, id), copy, { recursive: true })
    const manifest = readJsonFile(join(copy, 'manifest.json')) as object
    writeJsonFile(join(copy, 'manifest.json'), { ...manifest, createdAt: `2026-01-0${day}` })
  }
  makeFriday()
  // Not awaited, so that it overlaps with the restore; awaited here, it would be over before the
  // restore began.
  const saved = takeAutomaticSnapshotIfDue()
  await restoreSnapshot(id)
  await saved
  expect(profile()).toEqual({ ...tuesday, ...MADE_SINCE })
})

test('a restore waits until nobody has the index open, but not for ever', async () => {
  call('Tuesday')
  const { id } = await saveSnapshot()
  call('Friday')
  const index = openWorkbenchIndex(WORKBENCH_INDEX_DB_PATH)
  await expect(restoreSnapshot(id, { waitMs: 0 })).rejects.toThrow(ProfileInUseError)
  // Giving up leaves no snapshot of the present profile behind, just the one saved above.
  expect(listSnapshots()).toHaveLength(1)
  const restored = restoreSnapshot(id)
  // Written while the restore is already waiting. That 'Saturday' comes back below shows that the
  // present profile is saved after the wait, so the last change isn't lost.
  updateUserTitle(index, 'memo', 'Saturday')
  index.close()
  const { before } = await restored
  expect(profile().title).toBe('Tuesday')
  await restoreSnapshot(before.id)
  expect(profile().title).toBe('Saturday')
})

test('snapshots from before clips and takes were kept leave them alone', async () => {
  withIndex((index) => updateUserTitle(index, 'take:1', 'Tuesday'))
  put({ 'snippets/snip-1.m4a': '', 'takes/take-1.m4a': '' })
  const { id } = await saveSnapshot()
  const folder = join(DEFAULT_SNAPSHOTS_DIR, id)
  // Takes both keys out of the manifest; with format 1 and the two folders removed, the snapshot
  // looks like one that never knew of clips and takes.
  const { snippets, takes, ...oldest } = readJsonFile(join(folder, 'manifest.json')) as Record<
    string,
    unknown
  >
  writeJsonFile(join(folder, 'manifest.json'), { ...oldest, format: 1 })
  for (const name of ['snippets', 'takes']) removeFolder(join(folder, name))
  withIndex((index) => {
    for (const sourceId of ['take:1', 'take:2']) updateUserTitle(index, sourceId, 'Friday')
  })
  put({ 'snippets/snip-2.m4a': '', 'takes/take-2.m4a': '', 'takes/take-2.meta.json': '{}' })
  const { title: _, ...files } = profile()
  await restoreSnapshot(id)
  expect(profile()).toEqual({ title: undefined, ...files })
  const titleOf = (id: string) => withIndex((index) => getTitleSuggestion(index, id)?.suggestedTitle)
  // take:1 gets the title from the snapshot. take:2 has no row there, so its title must be carried
  // over from the index that is replaced.
  expect(['take:1', 'take:2'].map(titleOf)).toEqual(['Tuesday', 'Friday'])
})

test.each([
  ['this', 'mac:1', ['memo']],
  ['another', 'mac:2', []],
])(
  'a Mac that restores a snapshot of %s one stays the device it is, and tells what it has not told yet',
  async (_, id, told) => {
    const announced = () => withIndex((index) => [...listAnnouncedSourceIds(index)])
    put({ 'sync-identity.json': JSON.stringify({ syncDeviceId: 'mac:1' }) })
    // Marked before the snapshot is saved, so the mark is part of the index that comes back.
    withIndex((index) => markAnnounced(index, ['memo']))
    const snapshot = await saveSnapshot()
    put({ 'sync-identity.json': JSON.stringify({ syncDeviceId: id }) })
    await restoreSnapshot(snapshot.id)
    expect(syncDeviceId()).toBe(id)
    // What mac:1 has announced counts only for mac:1. Restored on mac:2, the list is empty, so
    // that 'memo' is told again under the new device.
    expect(announced()).toEqual(told)
  },
)

test('an index of an earlier version is brought up to date', async () => {
  call('Tuesday')
  const { id } = await saveSnapshot()
  const index = openWorkbenchIndex(join(DEFAULT_SNAPSHOTS_DIR, id, 'index/index.sqlite'))
  // Lowers just the version number; the tables stay as they are.
  setUserVersion(index, CURRENT_SCHEMA_VERSION - 1)
  index.close()
  await restoreSnapshot(id)
  // SQLite may keep files such as -wal beside an index, and none may be left next to the restored
  // one.
  expect(readdirSync(dirname(WORKBENCH_INDEX_DB_PATH))).toEqual(['index.sqlite'])
  expect(profile().title).toBe('Tuesday')
  expect(readJsonFile(WORKBENCH_SETTINGS_PATH)).toBeNull()
})
