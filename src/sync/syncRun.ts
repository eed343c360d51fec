import { join, resolve } from 'node:path'
import { MonotonicClock } from '../container/clock.ts'
import { syncDeviceId } from '../container/identity.ts'
import { resolveContainer, sharedContainerRoot } from '../container/place.ts'
import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { newsFilter } from '../diagnostics/newsFilter.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { withLock } from '../filesystem/withLock.ts'
import { readSettings } from '../settings/settings.ts'
import { isPublishToContainerEnabled } from '../settings/switches.ts'
import type { ContainerPassRecord, SyncTrigger } from '../shared/containerSync.ts'
import { takeOf } from './backfillTake.ts'
import { markOfFolder, noteLastPass, readLastPass } from './lastPass.ts'
import { listLibraryTakes } from './libraryTakes.ts'
import { PassProgress, type ReportProgress } from './passProgress.ts'
import { summarizeContainerPass } from './passRecord.ts'
import { settleIdentity } from './settleIdentity.ts'
import { type ContainerPassReport, type PassInHand, takeInNews, writePassSnapshot } from './takeInNews.ts'
import { supplyProcessed, tellNews } from './tellOthers.ts'

export interface ContainerPassOptions {
  trigger?: SyncTrigger
  onProgress?: ReportProgress
  /** A folder to read whatever the settings say. Only the one they name is told this Mac's news. */
  root?: string
  /** Reads the folder also when nothing there has changed since the last pass. */
  readAnyway?: boolean
  /** What the devices agree on replaces the user's own edits. */
  force?: boolean
}

export interface ContainerPass {
  pass: ContainerPassRecord
  /** Null when there was no folder, or nothing new in it. */
  report: ContainerPassReport | null
}

/**
 * The app and a watcher of its own may run side by side. A pass that has read the folder earlier and ends later would bring back
 * what was changed in between.
 */
const SYNC_LOCK_PATH = join(WORKBENCH_HOME, 'sync.lock')
/** A pass that holds the lock for longer hangs at a file that iCloud doesn't deliver. */
const LONGEST_WAIT_MS = 600_000

const isNewNothing = newsFilter()

function findFolder(given: string | undefined) {
  const shared = sharedContainerRoot(readSettings())
  const root = given === undefined ? shared : resolveContainer(given).root
  // What is told is owed no longer, and in any other folder the phone would never hear of it.
  const isShared = root !== null && shared !== null && resolve(root) === resolve(shared)
  return { root, tells: isShared && isPublishToContainerEnabled() }
}

function logPass({ root, scan, ingest, audio, audioCopy }: ContainerPassReport, sent: object) {
  logger.info('sync.ingest', {
    root,
    devices: scan.devices.length,
    ops: scan.ops.length,
    gaps: scan.gaps.length,
    examined: ingest.examined,
    transcripts: ingest.transcriptsWritten,
    titles: ingest.titlesWritten,
    audioFound: audio.found,
    audioMissing: audio.missing,
    audioCopied: audioCopy.copied,
    audioCopyOwed: audioCopy.owed,
    audioCopyFailed: audioCopy.failed,
    ...sent,
    preservedLocalEdits: ingest.preservedLocalEdits.length,
    withheldUntrustedTitles: ingest.withheldUntrustedTitles.length,
    tombstonedMacRecords: ingest.tombstonedMacRecords.length,
  })
}

async function passOver(
  pass: PassInHand,
  {
    trigger,
    force,
    readAnyway,
    tells,
  }: { trigger: SyncTrigger; force: boolean; readAnyway: boolean; tells: boolean },
): Promise<ContainerPass> {
  const { root, deviceId, progress } = pass
  const startedAt = performance.now()
  const failures: string[] = []
  const telling = tells
    ? { ...pass, takes: (await listLibraryTakes(progress.goesOn)).map(takeOf), failures }
    : null
  const told = telling && (await tellNews(telling))

  const folderMark = markOfFolder(root, deviceId)
  const last = readAnyway ? null : readLastPass(folderMark)
  const report = last ? null : await takeInNews(pass, force)
  progress.phase('copying')
  const supply = telling && (await supplyProcessed(telling, (supplied) => progress.update(supplied)))
  const sent = {
    opsPublished: told?.opsPublished ?? 0,
    audioSupplied: (told?.audioSupplied ?? 0) + (supply?.supplied ?? 0),
    audioSupplyLeft: supply?.left ?? 0,
  }

  // Last, so that nobody reads of a recording whose rows or sound aren't there yet.
  progress.phase('finishing')
  if (report) writePassSnapshot(report, deviceId)
  const publishError = failures[0] ?? null
  const record = {
    ...summarizeContainerPass(report, trigger, performance.now() - startedAt),
    publishError,
  }
  if (report) {
    logPass(report, sent)
    const isAllRead = !report.audioCopy.failed && !report.scan.hasUnreadable
    if (isAllRead) noteLastPass(folderMark, record)
    return { pass: record, report }
  }
  const nothing = { root, ...sent }
  if (isNewNothing(nothing)) logger.info('sync.nothing_new', nothing)
  const { at, durationMs } = record
  const done = { at, trigger, durationMs, audioCopied: 0, tombstonedMacRecords: 0, publishError }
  return { pass: { ...record, ...last, ...done }, report }
}

/**
 * One pass over the folder shared with the phone: tells what is new here, reads what every device told, and brings this Mac's
 * library up to it.
 */
export async function runContainerIngest(
  {
    trigger = 'manual',
    onProgress,
    root: given,
    readAnyway = false,
    force = false,
  }: ContainerPassOptions = {},
  withIndex: WithIndex = libraryIndex,
): Promise<ContainerPass> {
  const progress = new PassProgress(trigger, onProgress)
  const { root, tells } = findFolder(given)
  if (root === null) return { pass: summarizeContainerPass(null, trigger, 0), report: null }
  const deadline = performance.now() + LONGEST_WAIT_MS
  const done = await withLock(
    SYNC_LOCK_PATH,
    () => {
      settleIdentity(withIndex)
      const hand = { root, deviceId: syncDeviceId(), clock: new MonotonicClock(), progress, withIndex }
      return passOver(hand, { trigger, force, readAnyway: readAnyway || force, tells })
    },
    () => performance.now() >= deadline,
  )
  if (!done) throw new Error('Another process has been reading the shared folder for too long.')
  return done
}
