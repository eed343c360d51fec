/*
 * Gives tests complete sync records with fixed values, where the caller names just the fields that
 * matter. Those are spread last, so they win, but the spread is shallow: a given `ops` or
 * `recordings` replaces the whole object.
 */
import type { ContainerPassRecord, ContainerPeerStatus, ContainerStatus } from '#shared/containerSync.ts'

/**
 * Fully caught up: applied and claimed both stand at 100, with no gap. Statuses without peers of
 * their own share this one object, so a change made in place shows in them all.
 */
export const PHONE: ContainerPeerStatus = {
  deviceId: 'phone:1',
  name: 'Phone',
  platform: 'ios',
  appVersion: '1.4.0',
  lastSeenAt: null,
  chunks: 2,
  ops: 100,
  appliedThroughSeq: 100,
  claimsThroughSeq: 100,
  hasGap: false,
  audioFiles: 12,
}

/**
 * The defaults add up, 10 found and 2 missing making 12 examined; overriding one doesn't adjust
 * the others.
 */
export const syncPass = (news: Partial<ContainerPassRecord> = {}): ContainerPassRecord => ({
  at: '2026-03-05T20:15:00.000Z',
  trigger: 'manual',
  durationMs: 320,
  root: '/shared',
  peers: 1,
  opsRead: 100,
  gaps: 0,
  malformed: 0,
  examined: 12,
  transcriptsWritten: 0,
  titlesWritten: 0,
  labelsWritten: 0,
  analysesWritten: 0,
  statesWritten: 0,
  audioFound: 10,
  audioMissing: 2,
  audioCopied: 0,
  audioCopyOwed: 0,
  preservedLocalEdits: 0,
  withheldUntrustedTitles: 0,
  tombstonedMacRecords: 0,
  ...news,
})

/** Of a folder into which a phone has put twelve recordings. */
export const syncStatus = (news: Partial<ContainerStatus> = {}): ContainerStatus => ({
  enabled: true,
  configuredPath: '/shared',
  defaultPath: '/iCloud/Documents',
  selfDeviceId: 'mac:1',
  progress: null,
  lastPass: null,
  lastError: null,
  availability: 'available',
  resolvedPath: '/shared',
  readAt: '2026-03-05T20:15:00.000Z',
  protocolVersion: 1,
  peers: [PHONE],
  ops: { total: 100, gaps: [], malformed: [] },
  recordings: { merged: 12, visible: 12, withAudio: 12 },
  ...news,
})
