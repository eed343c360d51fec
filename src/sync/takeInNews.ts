/*
 * Reads what the devices have logged, merges it and writes the outcome into this Mac's library,
 * then copies audio that the phone recorded. The pass in hand carries the clock, the progress
 * reporter and the database access through these steps, and the report it yields is what the
 * snapshot is later written from. That snapshot is also the memory between passes: the next pass
 * loads it as the state before, so it must be replaced only after a pass has read the old one.
 */
import type { MonotonicClock } from '../container/clock.ts'
import {
  buildLibrarySnapshot,
  mergedFromSnapshot,
  readLibrarySnapshot,
  writeLibrarySnapshot,
} from '../container/librarySnapshot.ts'
import { merge } from '../container/merge.ts'
import type { MergedRecording } from '../container/mergedRecording.ts'
import { ContainerPaths } from '../container/paths.ts'
import { type ContainerScan, scanContainer } from '../container/scan.ts'
import { summarizeScan } from '../container/scanSummary.ts'
import { dateOutboxOps } from '../database/outbox.ts'
import type { WithIndex } from '../database/withIndex.ts'
import { namesIn } from '../filesystem/namesIn.ts'
import { CONTAINER_LIBRARY_SNAPSHOT_PATH } from '../filesystem/paths.ts'
import { isFromThisMac } from './backfillTake.ts'
import { readDevResetHorizon, withoutSortingBefore } from './devResetHorizon.ts'
import { noteEditsRead, readEditsRead } from './editsRead.ts'
import { type IngestResult, ingestMergedRecordings, listNewDeletions } from './ingest.ts'
import { listLibraryTakes } from './libraryTakes.ts'
import type { PassProgress } from './passProgress.ts'
import { ingestPhoneAudio, type PhoneAudioCopyResult } from './phoneAudio.ts'
import { everyKnownOp } from './rememberedOps.ts'
import { tallyAudio } from './tallyAudio.ts'
import { isUsersEdit } from './unseenWords.ts'

export interface PassInHand {
  root: string
  /** This Mac. */
  deviceId: string
  clock: MonotonicClock
  progress: PassProgress
  withIndex: WithIndex
}

/** What a pass read and made of it. */
export interface ContainerPassReport {
  root: string
  scan: ContainerScan
  /** What the devices agree on. */
  records: readonly MergedRecording[]
  ingest: IngestResult
  audio: ReturnType<typeof tallyAudio>
  audioCopy: PhoneAudioCopyResult
}

/** What the last pass read, from whichever folder: a user may have moved it. */
function readByLastPass(): ReadonlyMap<string, MergedRecording> {
  const snapshot = readLibrarySnapshot(CONTAINER_LIBRARY_SNAPSHOT_PATH)
  // Without a readable snapshot the map is empty, which later steps take as there having been no
  // earlier pass.
  return snapshot ? mergedFromSnapshot(snapshot) : new Map()
}

/** Every device's log, this Mac's own as well, and what they come to. */
function readAll({ root, deviceId, clock, progress, withIndex }: PassInHand) {
  progress.phase('reading')
  const scan = scanContainer(root, {
    onProgress: ({ filesRead, filesTotal }) => progress.update({ filesDone: filesRead, filesTotal }),
  })
  const ops = everyKnownOp(scan, deviceId)
  // Waiting ops are dated before the clock observes the timestamps that were read. Whatever is
  // dated after the loop comes later than all of these, and persisting keeps that true for the
  // next start.
  withIndex((index) => dateOutboxOps(index, clock))
  for (const { timestamp } of ops) clock.observe(timestamp)
  clock.persist()

  progress.phase('merging')
  const merged = merge(withoutSortingBefore(ops, readDevResetHorizon()))
  return { scan, ops, before: readByLastPass(), records: [...merged.values()] }
}

/** Brings this Mac's library up to what all devices told. */
export async function takeInNews(pass: PassInHand, force: boolean): Promise<ContainerPassReport> {
  const { root, deviceId: selfDeviceId, progress, withIndex } = pass
  const { scan, ops, before, records } = readAll(pass)
  const editsRead = readEditsRead()
  // An earlier version didn't note them.
  const isRead = (id: string) => editsRead?.has(id) ?? before.size > 0

  progress.phase('writing', { recordings: records.length })
  const deletions = withIndex((index) => listNewDeletions(index, records))
  // Listing the takes is only worth its time when a deletion is new; otherwise the ingest gets an
  // empty map. It is awaited here, between two uses of the index, as the callbacks that work on
  // the index are synchronous.
  const listed = deletions.length ? (await listLibraryTakes(progress.goesOn)).filter(isFromThisMac) : []
  const localRecords = new Map(listed.map((record) => [record.sourceId, record]))
  const ingest = withIndex((index) =>
    ingestMergedRecordings(index, records, { selfDeviceId, ops, before, isRead, force, localRecords }),
  )
  // What is told of a recording ahead of its creation has yet to be taken in.
  const created = new Set(records.filter(({ hasCreated }) => hasCreated).map(({ sourceId }) => sourceId))
  const unread = new Set(ingest.unreadEdits)
  // Edits that the ingest reports as unread are left out, so a later pass can still bring them up.
  const edits = ops.filter((op) => isUsersEdit(op) && created.has(op.sourceId) && !unread.has(op.id))
  // Noted only after the ingest has returned: if it throws, the edits stay unread for the next
  // pass. Earlier ids are kept by joining both sets.
  noteEditsRead(new Set([...(editsRead ?? []), ...edits.map(({ id }) => id)]))

  progress.phase('copying')
  const audio = withIndex((index) => tallyAudio(index, root, records))
  const audioCopy = ingestPhoneAudio(root, records, {
    selfDeviceId,
    onProgress: (copied) => progress.update(copied),
  })
  return { root, scan, records, ingest, audio, audioCopy }
}

/** For the app, which never reads the container itself. */
export function writePassSnapshot({ root, scan, records }: ContainerPassReport, syncDeviceId: string) {
  const paths = new ContainerPaths(root)
  const countAudioFiles = (deviceId: string) =>
    (namesIn(paths.audioDir(deviceId)) ?? []).filter((name) => name.endsWith('.m4a')).length
  const summary = summarizeScan(scan, countAudioFiles)
  writeLibrarySnapshot(
    CONTAINER_LIBRARY_SNAPSHOT_PATH,
    buildLibrarySnapshot({ root, syncDeviceId, summary, merged: records }),
  )
}
