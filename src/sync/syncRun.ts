import { join } from 'node:path'
import { MonotonicClock } from '../container/clock.ts'
import { syncDeviceId } from '../container/identity.ts'
import { keepKnown } from '../container/keepKnown.ts'
import {
  buildLibrarySnapshot,
  mergedFromSnapshot,
  readLibrarySnapshot,
  writeLibrarySnapshot,
} from '../container/librarySnapshot.ts'
import { merge } from '../container/merge.ts'
import { isVisibleMerged, type MergedRecording } from '../container/merged.ts'
import { ContainerPaths } from '../container/paths.ts'
import { containerAudioFinder, resolveContainer } from '../container/place.ts'
import { type ContainerScan, scanContainer } from '../container/scan.ts'
import { summarizeScan } from '../container/scanSummary.ts'
import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { namesIn } from '../filesystem/folder.ts'
import { inTurn } from '../filesystem/inTurn.ts'
import { CONTAINER_LIBRARY_SNAPSHOT_PATH, WORKBENCH_HOME } from '../filesystem/paths.ts'
import { buildCompositeSource } from '../library/buildSource.ts'
import { readSettings } from '../settings/settings.ts'
import { isPublishToContainerEnabled } from '../settings/switches.ts'
import type { ContainerPassRecord, SyncTrigger } from '../shared/containerSync.ts'
import { isWordsOnlyId } from '../shared/sourceIds.ts'
import { isFromThisMac, takeOf } from './backfillTake.ts'
import { readDevResetHorizon, withoutSortingBefore } from './devResetHorizon.ts'
import { type IngestResult, ingestMergedRecordings, listNewDeletions } from './ingest.ts'
import { PassProgress, type ReportProgress } from './passProgress.ts'
import { ingestPhoneAudio, type PhoneAudioCopyResult } from './phoneAudio.ts'
import { supplyProcessed, type TellingPass, tellNews } from './tellOthers.ts'

/** What one pass read and did. */
export interface ContainerPassReport {
  root: string
  scan: ContainerScan
  ingest: IngestResult
  /** Of the recordings that are shown: whether their sound is in the container. */
  audio: { found: number; missing: number }
  audioCopy: PhoneAudioCopyResult
}

export interface ContainerPassOptions {
  trigger?: SyncTrigger
  onProgress?: ReportProgress
  /** A folder to read whatever the settings say. */
  root?: string
  /** What the devices agree on replaces the user's own edits. */
  force?: boolean
}

/**
 * The app and a watcher of its own may run side by side. A pass that has read the folder earlier and ends later would bring back
 * what was changed in between.
 */
const SYNC_LOCK_PATH = join(WORKBENCH_HOME, 'sync.lock')
/** By then the other one hangs at a file that iCloud doesn't deliver. */
const LONGEST_WAIT_MS = 600_000

/** More than anybody has sung; a source that isn't told how many answers with a few. */
const WHOLE_LIBRARY = 10_000

/** Listed once in a pass, and only when something needs it. */
function libraryLister() {
  let listing: ReturnType<typeof list> | undefined
  const list = async () => {
    const records = await buildCompositeSource().source.listRecordings({ limit: WHOLE_LIBRARY })
    return records.filter(({ sourceId }) => !isWordsOnlyId(sourceId))
  }
  return () => {
    listing ??= list()
    return listing
  }
}

function findRoot(given: string | undefined) {
  const { syncContainerEnabled, syncContainerPath } = readSettings()
  if (given === undefined && syncContainerEnabled === false) return null
  return resolveContainer(given ?? syncContainerPath).root
}

function tallyAudio(root: string, merged: Iterable<MergedRecording>) {
  const findAudio = containerAudioFinder(root)
  const visible = [...merged].filter(isVisibleMerged)
  const found = visible.filter(({ createdByDeviceId, sourceId }) => findAudio(createdByDeviceId, sourceId))
  return { found: found.length, missing: visible.length - found.length }
}

async function ingestPass(
  root: string,
  force: boolean,
  progress: PassProgress,
  withIndex: WithIndex,
): Promise<ContainerPassReport> {
  const selfDeviceId = syncDeviceId()
  const clock = new MonotonicClock()
  const listLibrary = libraryLister()
  const telling: TellingPass | null = isPublishToContainerEnabled()
    ? { root, deviceId: selfDeviceId, clock, takes: (await listLibrary()).map(takeOf), withIndex }
    : null
  const told = telling && (await tellNews(telling))

  progress.phase('reading')
  const scan = scanContainer(root, {
    onProgress: ({ filesRead, filesTotal }) => progress.update({ filesDone: filesRead, filesTotal }),
  })
  for (const { timestamp } of scan.ops) clock.observe(timestamp)
  clock.persist()

  progress.phase('merging')
  const snapshot = readLibrarySnapshot(CONTAINER_LIBRARY_SNAPSHOT_PATH)
  const before = snapshot?.root === root ? mergedFromSnapshot(snapshot) : new Map<string, MergedRecording>()
  const merged = keepKnown(merge(withoutSortingBefore(scan.ops, readDevResetHorizon())), before, scan.ops)

  const recordings = merged.size
  progress.phase('writing', { recordings })
  const deletions = withIndex((index) => listNewDeletions(index, merged.values()))
  const localRecords = deletions.length ? (await listLibrary()).filter(isFromThisMac) : []
  const ingest = withIndex((index) =>
    ingestMergedRecordings(index, merged.values(), {
      selfDeviceId,
      ops: scan.ops,
      before,
      force,
      localRecords: new Map(localRecords.map((record) => [record.sourceId, record])),
    }),
  )

  progress.phase('copying')
  const audio = tallyAudio(root, merged.values())
  const onProgress = progress.update.bind(progress)
  const audioCopy = ingestPhoneAudio(root, merged.values(), { selfDeviceId, onProgress })
  const supply = telling && (await supplyProcessed(telling, onProgress))

  // Last, so that nobody reads of a recording whose rows or sound aren't there yet.
  progress.phase('finishing')
  const paths = new ContainerPaths(root)
  const countAudioFiles = (deviceId: string) =>
    (namesIn(paths.audioDir(deviceId)) ?? []).filter((name) => name.endsWith('.m4a')).length
  writeLibrarySnapshot(
    CONTAINER_LIBRARY_SNAPSHOT_PATH,
    buildLibrarySnapshot({
      root,
      syncDeviceId: selfDeviceId,
      summary: summarizeScan(scan, countAudioFiles),
      merged: merged.values(),
    }),
  )
  logger.info('sync.ingest', {
    root,
    devices: scan.devices.length,
    ops: scan.ops.length,
    opsPublished: told?.opsPublished ?? 0,
    gaps: scan.gaps.length,
    examined: ingest.examined,
    transcripts: ingest.transcriptsWritten,
    titles: ingest.titlesWritten,
    audioFound: audio.found,
    audioMissing: audio.missing,
    audioCopied: audioCopy.copied,
    audioCopyOwed: audioCopy.owed,
    audioCopyFailed: audioCopy.failed,
    audioSupplied: (told?.audioSupplied ?? 0) + (supply?.supplied ?? 0),
    audioSupplyLeft: supply?.left ?? 0,
    preservedLocalEdits: ingest.preservedLocalEdits.length,
    withheldUntrustedTitles: ingest.withheldUntrustedTitles.length,
    tombstonedMacRecords: ingest.tombstonedMacRecords.length,
  })
  return { root, scan, ingest, audio, audioCopy }
}

/**
 * One pass over the folder shared with the phone: tells what is new here, reads what every device told, and brings this Mac's
 * library up to it. Null when there is no such folder.
 */
export async function runContainerIngest(
  { trigger = 'manual', onProgress, root: given, force = false }: ContainerPassOptions = {},
  withIndex: WithIndex = libraryIndex,
): Promise<ContainerPassReport | null> {
  const progress = new PassProgress(trigger, onProgress)
  const root = findRoot(given)
  if (root === null) return null
  const deadline = performance.now() + LONGEST_WAIT_MS
  const report = await inTurn(
    SYNC_LOCK_PATH,
    () => ingestPass(root, force, progress, withIndex),
    () => performance.now() >= deadline,
  )
  if (!report) throw new Error('Another process has been reading the shared folder for too long.')
  return report
}

/** What the app keeps of a pass and shows. */
export const summarizeContainerPass = (
  report: ContainerPassReport | null,
  trigger: SyncTrigger,
  durationMs: number,
): ContainerPassRecord => ({
  at: new Date().toISOString(),
  trigger,
  durationMs: Math.round(durationMs),
  root: report?.root ?? null,
  peers: report?.scan.devices.length ?? 0,
  opsRead: report?.scan.ops.length ?? 0,
  gaps: report?.scan.gaps.length ?? 0,
  malformed: report?.scan.malformed.length ?? 0,
  examined: report?.ingest.examined ?? 0,
  transcriptsWritten: report?.ingest.transcriptsWritten ?? 0,
  titlesWritten: report?.ingest.titlesWritten ?? 0,
  labelsWritten: report?.ingest.labelsWritten ?? 0,
  analysesWritten: report?.ingest.analysesWritten ?? 0,
  statesWritten: report?.ingest.statesWritten ?? 0,
  audioFound: report?.audio.found ?? 0,
  audioMissing: report?.audio.missing ?? 0,
  audioCopied: report?.audioCopy.copied ?? 0,
  audioCopyOwed: report?.audioCopy.owed ?? 0,
  preservedLocalEdits: report?.ingest.preservedLocalEdits.length ?? 0,
  withheldUntrustedTitles: report?.ingest.withheldUntrustedTitles.length ?? 0,
  tombstonedMacRecords: report?.ingest.tombstonedMacRecords.length ?? 0,
})
