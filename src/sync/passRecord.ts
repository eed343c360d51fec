import type { ContainerPassRecord, SyncTrigger } from '../shared/containerSync.ts'
import type { ContainerPassReport } from './takeInNews.ts'

/** What the app keeps of a pass and shows. Without a report there was no folder. */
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
  publishError: null,
})
