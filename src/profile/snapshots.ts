import { existsSync, mkdirSync, readdirSync, statSync } from 'node:fs'
import { mkdir, rename, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { appVersion } from '../app/buildInfo.ts'
import { derivedSyncDeviceId, readHardwareId } from '../container/identity.ts'
import { backupIndex } from '../database/backupIndex.ts'
import { indexFiles, isDamage } from '../database/indexFiles.ts'
import { CURRENT_SCHEMA_VERSION } from '../database/migrations.ts'
import { logger } from '../diagnostics/logger.ts'
import { ROOM_TO_OPEN_BYTES, roomIn } from '../filesystem/diskRoom.ts'
import { isDriveAway } from '../filesystem/driveAway.ts'
import { fileSize } from '../filesystem/fileSize.ts'
import { isInside } from '../filesystem/inside.ts'
import { replaceJsonFile } from '../filesystem/jsonFile.ts'
import { copyToDisk } from '../filesystem/linkOrCopy.ts'
import { namesIn } from '../filesystem/namesIn.ts'
import { WORKBENCH_HOME, WORKBENCH_INDEX_DB_PATH } from '../filesystem/paths.ts'
import { takeTurns } from '../runtime/takeTurns.ts'
import { readSettings } from '../settings/settings.ts'
import type { SnapshotReason, SnapshotSummary } from '../shared/snapshots.ts'
import { linkTree, noFiles } from './linkTree.ts'
import { INDEX_NAME, PROFILE_TREES, profileFiles } from './profileParts.ts'
import { lockRestore } from './replaceProfile.ts'
import {
  MANIFEST_FORMAT,
  MANIFEST_NAME,
  readManifest,
  type SnapshotManifest,
  summarize,
} from './snapshotManifest.ts'
import { readIndexSchemaVersion } from './startupVerdict.ts'

export const AUTOMATIC_SNAPSHOTS_KEPT = 7
const AUTOMATIC_SNAPSHOT_INTERVAL_MS = 24 * 60 * 60 * 1000

export const DEFAULT_SNAPSHOTS_DIR = join(WORKBENCH_HOME, 'snapshots')

export const snapshotsRoot = () => readSettings().snapshotFolderPath ?? DEFAULT_SNAPSHOTS_DIR

function newSnapshotId(root: string, now: Date) {
  const time = now.toISOString().replaceAll(':', '-')
  let id = time
  for (let n = 2; existsSync(join(root, id)); n++) id = `${time}-${n}`
  return id
}

/** A folder inside the profile would be copied into its own snapshots, and a restore would replace it. */
function refuseToHoldItself(root: string) {
  const folder = Object.values(PROFILE_TREES).find((tree) => tree === root || isInside(tree, root))
  if (folder) throw new Error(`Snapshots can't be kept in ${folder}, which they hold. Choose another folder.`)
}

/** On a disk that the copy would fill, nothing that the user changes could be saved, be it only until the copy is given up. */
function refuseLastRoom(root: string) {
  // The index's log may be gone by now: SQLite removes it when the last process closes the index.
  const bytes = indexFiles(WORKBENCH_INDEX_DB_PATH).reduce((sum, path) => sum + (fileSize(path) ?? 0), 0)
  if (roomIn(root) >= bytes + ROOM_TO_OPEN_BYTES) return
  throw Object.assign(new Error('There’s no room for a snapshot'), { code: 'ENOSPC', path: root })
}

/** Somebody may yet get something out of it, so its files stay as they are, where no restore takes them for an index. */
async function keepDamagedIndex(folder: string) {
  await rm(join(folder, dirname(INDEX_NAME)), { recursive: true })
  await mkdir(join(folder, 'damaged'))
  const keep = async (path: string) => {
    const name = `damaged/${basename(path)}`
    await copyToDisk(path, join(folder, name))
    return { name, bytes: statSync(path).size }
  }
  return Promise.all(indexFiles(WORKBENCH_INDEX_DB_PATH).map(keep))
}

async function copyFiles(folder: string, reason: SnapshotReason) {
  const copied: Pick<SnapshotManifest, 'files' | 'absent' | 'isIndexDamaged'> = { files: [], absent: [] }
  await mkdir(join(folder, dirname(INDEX_NAME)), { recursive: true })
  const parts = [[INDEX_NAME, WORKBENCH_INDEX_DB_PATH] as const, ...profileFiles]
  for (const [name, path] of parts) {
    if (!existsSync(path)) {
      copied.absent.push(name)
      continue
    }
    const copy = join(folder, name)
    try {
      await (name === INDEX_NAME ? backupIndex(path, copy) : copyToDisk(path, copy))
      copied.files.push({ name, bytes: statSync(copy).size })
    } catch (error) {
      // A damaged index must not keep the user from restoring a whole one, or from starting over.
      if (!reason.startsWith('before-') || !isDamage(error)) throw error
      copied.files.push(...(await keepDamagedIndex(folder)))
      copied.absent.push(name)
      copied.isIndexDamaged = true
    }
  }
  return copied
}

/** What Start over took away may be missed much later than a week's snapshots last. */
const isPassing = (reason: SnapshotReason) => reason === 'daily' || reason === 'before-restore'

/** Follows from its hardware, since a Mac that was set up from another one's copy has the same home folder. */
function thisMac() {
  const hardwareId = readHardwareId()
  return hardwareId === null ? {} : { macId: derivedSyncDeviceId(hardwareId) }
}

async function fillSnapshot(folder: string, head: Pick<SnapshotManifest, 'id' | 'reason' | 'createdAt'>) {
  const copied = await copyFiles(folder, head.reason)
  const link = (name: keyof typeof PROFILE_TREES) =>
    existsSync(PROFILE_TREES[name]) ? linkTree(PROFILE_TREES[name], join(folder, name)) : noFiles()
  const manifest: SnapshotManifest = {
    format: MANIFEST_FORMAT,
    id: head.id,
    createdAt: head.createdAt,
    kind: isPassing(head.reason) ? 'automatic' : 'manual',
    reason: head.reason,
    appVersion: appVersion(),
    ...thisMac(),
    schemaVersion: readIndexSchemaVersion(join(folder, INDEX_NAME)) ?? CURRENT_SCHEMA_VERSION,
    home: WORKBENCH_HOME,
    ...copied,
    audio: await link('audio'),
    snippets: await link('snippets'),
    takes: await link('takes'),
  }
  replaceJsonFile(join(folder, MANIFEST_NAME), manifest)
  return manifest
}

async function save(reason: SnapshotReason, root: string, now: Date) {
  refuseToHoldItself(root)
  if (isDriveAway(root)) throw new Error(`The folder ${root} isn’t there.`)
  await mkdir(root, { recursive: true })
  refuseLastRoom(root)
  const id = newSnapshotId(root, now)
  const unfinished = join(root, `.${id}.partial`)
  try {
    await rm(unfinished, { recursive: true, force: true })
    const manifest = await fillSnapshot(unfinished, { id, reason, createdAt: now.toISOString() })
    await rename(unfinished, join(root, id))
    const [audioFiles, snippetFiles, takeFiles] = [manifest.audio, manifest.snippets, manifest.takes].map(
      (tree) => tree?.files,
    )
    logger.info('snapshot.saved', { id, reason, audioFiles, snippetFiles, takeFiles })
    return summarize(manifest)
  } catch (error) {
    await rm(unfinished, { recursive: true, force: true })
    throw error
  }
}

const inTurn = takeTurns()

/** Saves one at a time: two begun in the same instant would share a folder until they have their names. */
export function saveSnapshot({
  reason = 'manual' as SnapshotReason,
  root = snapshotsRoot(),
  now = new Date(),
} = {}): Promise<SnapshotSummary> {
  return inTurn(() => save(reason, root, now))
}

/** The newest first. Other folders there are left alone. */
export function listSnapshots(root = snapshotsRoot()): SnapshotSummary[] {
  if (!existsSync(root)) return []
  const snapshots = readdirSync(root, { withFileTypes: true }).flatMap((entry) => {
    if (!entry.isDirectory()) return []
    try {
      return [summarize(readManifest(root, entry.name))]
    } catch {
      return []
    }
  })
  const order = ({ createdAt, id }: SnapshotSummary) => `${createdAt} ${id}`
  return snapshots.sort((a, b) => (order(a) < order(b) ? 1 : -1))
}

export async function deleteSnapshot(id: string, root = snapshotsRoot()) {
  readManifest(root, id)
  // Cut off half-way, it must not pass for whole.
  const rest = join(root, `.${id}.partial`)
  await rename(join(root, id), rest)
  await rm(rest, { recursive: true, force: true })
  logger.info('snapshot.deleted', { id })
}

/** Two Macs may keep theirs in one folder. Whose a snapshot is that doesn't tell, nobody knows. */
function isOfThisMac() {
  const { macId: own } = thisMac()
  return ({ macId }: SnapshotSummary) => !own || !macId || macId === own
}

/**
 * Any snapshot will do, also one that the user saved. One from a day when the clock was wrong must not keep the others
 * from being saved until that day comes.
 */
export function isAutomaticSnapshotDue(snapshots: readonly SnapshotSummary[], now: Date) {
  const times = snapshots
    .map(({ createdAt }) => Date.parse(createdAt))
    .filter((time) => time <= now.getTime())
  return now.getTime() - Math.max(0, ...times) > AUTOMATIC_SNAPSHOT_INTERVAL_MS
}

/** What a save that was killed left behind holds on to the space of all that was deleted since. */
async function removeUnfinished(root: string, now: Date) {
  for (const name of namesIn(root) ?? []) {
    const [, day = ''] = /^\.(\d{4}-\d\d-\d\d)T[\w.-]+\.partial$/.exec(name) ?? []
    // Another profile may keep its snapshots here, too, and be saving one.
    if (now.getTime() - Date.parse(day) > 2 * AUTOMATIC_SNAPSHOT_INTERVAL_MS) {
      await rm(join(root, name), { recursive: true, force: true })
    }
  }
}

export async function pruneAutomaticSnapshots(
  root = snapshotsRoot(),
  keep = AUTOMATIC_SNAPSHOTS_KEPT,
  now = new Date(),
) {
  // What a damaged library holds is nowhere else.
  const automatic = listSnapshots(root).filter(
    ({ kind, isIndexDamaged }) => kind === 'automatic' && !isIndexDamaged,
  )
  // For years, those from a day when the clock was wrong would be the newest, and each day's own would go at once.
  const isFromFuture = ({ createdAt }: SnapshotSummary) => Date.parse(createdAt) > now.getTime()
  const inOrder = [
    ...automatic.filter((snapshot) => !isFromFuture(snapshot)),
    ...automatic.filter(isFromFuture),
  ]
  // Those of another Mac don't count, and go with this one's of their age: that Mac may be gone.
  const firstOld = inOrder.filter(isOfThisMac())[keep]
  const old = firstOld ? inOrder.slice(inOrder.indexOf(firstOld)) : []
  for (const { id } of old) await deleteSnapshot(id, root)
  return old.map(({ id }) => id)
}

/** The drive of the user's folder may be away for weeks, or the folder gone from where the app can't make it anew. */
function folderWithinReach() {
  const chosen = snapshotsRoot()
  if (isDriveAway(chosen)) return DEFAULT_SNAPSHOTS_DIR
  try {
    mkdirSync(chosen, { recursive: true })
    return chosen
  } catch {
    return DEFAULT_SNAPSHOTS_DIR
  }
}

/** The day's snapshot; null when none was due. */
export async function takeAutomaticSnapshotIfDue(root = folderWithinReach(), now = new Date()) {
  if (!existsSync(WORKBENCH_INDEX_DB_PATH)) return null
  if (!isAutomaticSnapshotDue(listSnapshots(root).filter(isOfThisMac()), now)) return null
  const saved = await saveSnapshot({ reason: 'daily', root, now })
  // A restore that is under way may be reading a snapshot that is to go.
  const unlock = lockRestore()
  if (!unlock) return saved
  try {
    await pruneAutomaticSnapshots(root, AUTOMATIC_SNAPSHOTS_KEPT, now)
    await removeUnfinished(root, now)
  } finally {
    unlock()
  }
  return saved
}
