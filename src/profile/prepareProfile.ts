import { existsSync } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { bringExportedNotes, listExportedNotes } from '../apple-notes/exportedNotes.ts'
import { SYNC_IDENTITY_PATH, syncDeviceId } from '../container/identity.ts'
import {
  asNeverRead,
  lastReadOf,
  readAgreed,
  readLibrarySnapshot,
  writeLibrarySnapshot,
} from '../container/librarySnapshot.ts'
import { foldLogIn, isDamage } from '../database/indexFiles.ts'
import { forgetWhatWasTold } from '../database/outbox.ts'
import { bringRecordingsFrom, listKnownSourceIds } from '../database/recordingsFrom.ts'
import { withTransaction } from '../database/transaction.ts'
import { getTranscriptsByIds } from '../database/transcripts.ts'
import { type WithIndex, withIndex, withIndexAt } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { readJsonFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { copyToDisk, linkOrCopy } from '../filesystem/linkOrCopy.ts'
import { namesIn } from '../filesystem/namesIn.ts'
import {
  CONTAINER_LIBRARY_SNAPSHOT_PATH,
  WORKBENCH_HOME,
  WORKBENCH_INDEX_DB_PATH,
  WORKBENCH_TAKES_DIR,
} from '../filesystem/paths.ts'
import { discardFolder } from '../filesystem/tempFolder.ts'
import { readSettings } from '../settings/settings.ts'
import { isDiagnosticsEnabled, isUsageAnalyticsEnabled } from '../settings/switches.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { isRecord } from '../shared/isRecord.ts'
import { isWordsOnlyId } from '../shared/sourceIds.ts'
import type { TranscriptRow } from '../shared/transcript.ts'
import { sourceIdFromTakeFile } from '../takes/fileNames.ts'
import { filesOf, keptRecordings, tracksIn } from './keptRecordings.ts'
import { linkTree } from './linkTree.ts'
import {
  IDENTITY_NAME,
  INDEX_NAME,
  LIBRARY_SNAPSHOT_NAME,
  PROFILE_TREES,
  profileFiles,
  SETTINGS_NAME,
} from './profileParts.ts'
import { dropNextProfile, NEXT_PROFILE_DIR } from './replaceProfile.ts'
import { republishRestored } from './republish.ts'
import type { SnapshotManifest } from './snapshotManifest.ts'

const nextPath = (name: string) => join(NEXT_PROFILE_DIR, name)

/** What stands in Notes stays there: as the snapshot knew it, an export would pass over newer words or write a second note. */
function keepExportedNotes(withNextIndex: WithIndex) {
  if (!existsSync(WORKBENCH_INDEX_DB_PATH)) return
  try {
    const notes = withIndex(listExportedNotes)
    withNextIndex((index) => withTransaction(index, () => bringExportedNotes(index, notes)))
  } catch (error) {
    // A damaged library is why many restore.
    logger.warn('snapshot.exported_notes_unread', { message: errorMessage(error) })
  }
}

/** None where they can't be read: a damaged library is why many restore. */
function wordsIn(withIndex: WithIndex, tracks: readonly string[]) {
  try {
    return withIndex((index) => getTranscriptsByIds(index, tracks))
  } catch (error) {
    logger.warn('snapshot.words_unread', { message: errorMessage(error) })
    return new Map<string, TranscriptRow>()
  }
}

/**
 * The tracks of words that have others than the snapshot remembers. It saw them leave the library, as when they were recorded on;
 * then an earlier restore brought them back, and their user went on writing.
 */
function listWrittenOn(saved: ReadonlySet<string>, withNextIndex: WithIndex): ReadonlySet<string> {
  const back = [...tracksIn(WORKBENCH_HOME)].filter((id) => isWordsOnlyId(id) && !saved.has(id))
  if (!back.length || !existsSync(WORKBENCH_INDEX_DB_PATH)) return new Set()
  const then = wordsIn(withNextIndex, back)
  const written = [...wordsIn(withIndex, back).values()].filter(
    ({ sourceId, segments }) => segments.length && !isDeepStrictEqual(segments, then.get(sourceId)?.segments),
  )
  return new Set(written.map(({ sourceId }) => sourceId))
}

/** Two Macs that went by one name would write one log. */
function isOfAnotherMac(snapshot: string) {
  const identity = readJsonFile(join(snapshot, IDENTITY_NAME))
  return isRecord(identity) && identity.syncDeviceId !== syncDeviceId()
}

/**
 * Brings the index up to this version, has it win over what the other devices were told since, and leaves in it what was made
 * in the app since.
 */
async function prepareIndex(
  snapshot: string,
  { absent, takes, createdAt }: SnapshotManifest,
  damaged?: string,
) {
  const path = nextPath(INDEX_NAME)
  const isThere = !absent.includes(INDEX_NAME) && !damaged
  await mkdir(dirname(path), { recursive: true })
  if (isThere) await copyToDisk(join(snapshot, INDEX_NAME), path)
  const withNextIndex = withIndexAt(path)
  if (damaged) withNextIndex((index) => bringRecordingsFrom(index, damaged, () => true))
  const known = readAgreed(join(snapshot, LIBRARY_SNAPSHOT_NAME))
  const rows = withNextIndex(listKnownSourceIds)
  // Where a snapshot has no index, or an earlier version saved it without takes, its rows alone tell what it holds.
  const saved = isThere && takes ? tracksIn(snapshot) : rows
  const isKept = keptRecordings(
    saved,
    new Set([...rows, ...known.keys()]),
    listWrittenOn(saved, withNextIndex),
  )
  const view = readAgreed(CONTAINER_LIBRARY_SNAPSHOT_PATH)
  const given = new Map([...view].filter(([sourceId]) => !isKept(sourceId)))
  const republished = isThere
    ? republishRestored(withNextIndex, given, { savedAt: new Date(createdAt), known })
    : 0
  if (isOfAnotherMac(snapshot)) withNextIndex(forgetWhatWasTold)
  const isWhole = withNextIndex((index) => bringRecordingsFrom(index, WORKBENCH_INDEX_DB_PATH, isKept))
  keepExportedNotes(withNextIndex)
  // The index goes over to the profile without its log, and only if there is anything in it.
  if (isThere || withNextIndex(listKnownSourceIds).size) foldLogIn(path)
  else discardFolder(dirname(path))
  const isLost = (sourceId: string) => !(isKept(sourceId) ? isWhole : isThere)
  return { republished, isKept, isLost }
}

/** A library may have been damaged in places when its user left it. What can still be read of it comes back all the same. */
async function prepareReadableIndex(snapshot: string, manifest: SnapshotManifest) {
  try {
    return await prepareIndex(snapshot, manifest)
  } catch (error) {
    if (!manifest.reason.startsWith('before-') || !isDamage(error)) throw error
    logger.warn('snapshot.index_damaged', { id: manifest.id, message: errorMessage(error) })
    discardFolder(dirname(nextPath(INDEX_NAME)))
    const damaged = nextPath('damaged.sqlite')
    await copyToDisk(join(snapshot, INDEX_NAME), damaged)
    return prepareIndex(snapshot, manifest, damaged)
  }
}

/**
 * The phone's recordings are listed from there, also while no sync pass could bring them back. Of what was lost with a damaged
 * index, the next one brings all that the devices know.
 */
function prepareContainerView(saved: string, { isKept, isLost }: Awaited<ReturnType<typeof prepareIndex>>) {
  const [then, now] = [readLibrarySnapshot(saved), readLibrarySnapshot(CONTAINER_LIBRARY_SNAPSHOT_PATH)]
  const container = then ?? now
  if (!container) return
  const others = then?.records.filter(({ sourceId }) => !isKept(sourceId)) ?? []
  const kept = now?.records.filter(({ sourceId }) => isKept(sourceId)) ?? []
  const records = [...others, ...kept].map((record) =>
    isLost(record.sourceId) ? asNeverRead(record) : record,
  )
  writeLibrarySnapshot(nextPath(LIBRARY_SNAPSHOT_NAME), {
    ...container,
    records,
    lastRead: now && lastReadOf(now),
  })
}

/** The snapshots stay where the app looks for them now, and what isn't sent to anybody now isn't sent after it either. */
async function prepareSettings(saved: string) {
  const { snapshotFolderPath } = readSettings()
  const settings = readJsonFile(saved)
  if (!isRecord(settings) && existsSync(saved)) return copyToDisk(saved, nextPath(SETTINGS_NAME))
  const { snapshotFolderPath: _, ...others } = isRecord(settings) ? settings : {}
  const next = {
    ...others,
    ...(snapshotFolderPath && { snapshotFolderPath }),
    ...(!isUsageAnalyticsEnabled() && { usageAnalyticsEnabled: false }),
    ...(others.diagnosticsEnabled === true && { diagnosticsEnabled: isDiagnosticsEnabled() }),
  }
  if (settings || Object.keys(next).length > 0) replaceJsonFile(nextPath(SETTINGS_NAME), next)
}

/** What was put there since stays. Of a track that the snapshot holds, it's the snapshot's files that count. */
async function prepareTree(
  snapshot: string,
  name: keyof typeof PROFILE_TREES,
  leaveOut: ReadonlySet<string>,
) {
  const [here, saved] = [PROFILE_TREES[name], join(snapshot, name)]
  if (existsSync(here)) await linkTree(here, nextPath(name), { leaveOut })
  if (existsSync(saved)) await linkTree(saved, nextPath(name))
}

/** No snapshot holds a take that is still to be saved after a crash. */
async function keepUnsavedTakes() {
  const next = nextPath('takes')
  for (const name of namesIn(WORKBENCH_TAKES_DIR) ?? []) {
    if (sourceIdFromTakeFile(name, true)) await linkOrCopy(join(WORKBENCH_TAKES_DIR, name), join(next, name))
  }
}

/** Makes the whole profile ready beside the present one. Answers how many ops will tell the other devices of it. */
export async function prepareProfile(snapshot: string, manifest: SnapshotManifest) {
  dropNextProfile()
  const index = await prepareReadableIndex(snapshot, manifest)
  for (const [name] of profileFiles) {
    // Whosever snapshot it is, this Mac stays the device that it was.
    const saved = name === IDENTITY_NAME ? SYNC_IDENTITY_PATH : join(snapshot, name)
    if (name === SETTINGS_NAME) await prepareSettings(saved)
    else if (name === LIBRARY_SNAPSHOT_NAME) prepareContainerView(saved, index)
    else if (existsSync(saved)) await copyToDisk(saved, nextPath(name))
  }
  const held = filesOf(tracksIn(snapshot))
  for (const name of ['audio', 'snippets', 'takes'] as const) await prepareTree(snapshot, name, held)
  await keepUnsavedTakes()
  return index.republished
}
