/*
 * Holds one valid usage report, its parts and one funnel report, from which tests make variants.
 * The parts are shared objects that are not copied, so a test should spread them and never change
 * them in place.
 */
import type { FunnelReport, TelemetryReport } from '../../src/shared/usageReports.ts'

/**
 * Reports made without an installId of their own belong to this one install.
 */
export const INSTALL_ID = '3f2a9c0d-41e7-4b6a-9d2c-7e51f0a8b364'

export const EVENTS = {
  analyzeRuns: 2,
  analyzeErrors: 0,
  importErrors: 0,
  regroupRuns: 1,
  deviceSyncRuns: 0,
  trashActions: 12,
}

/**
 * The count records name just some of their keys, which is allowed; the plain counts are all
 * required.
 */
export const SNAPSHOT = {
  recordingCount: 120,
  analyzedCount: 80,
  transcribedCount: 70,
  titledCount: 64,
  trashedCount: 12,
  songGroupCount: 9,
  totalDurationSeconds: 14_230,
  contentStyleCounts: { Sung: 50, Guitar: 30 },
  componentCounts: { singing_vocal: 50, guitar: 61 },
  wordCountBuckets: { '0': 10, '11-50': 60 },
  titlesAccepted: 60,
  titlesEdited: 4,
}

export const ENV = {
  appVersion: '1.4.0',
  osVersion: 'Darwin 25.1.0',
  platform: 'darwin',
  arch: 'arm64',
  ramGiB: 16,
  whisperBackend: 'whisper_cpp',
  whisperModel: 'large-v3-turbo',
}

/**
 * Changes replace whole top-level fields: to alter one field of env, pass { ...ENV, ramGiB: 8 }.
 */
export const usageReport = (changes: Partial<TelemetryReport> = {}): TelemetryReport => ({
  installId: INSTALL_ID,
  reportDate: '2026-10-19',
  sentAt: '2026-10-19T08:05:09.123Z',
  env: ENV,
  snapshot: SNAPSHOT,
  events: EVENTS,
  ...changes,
})

export const funnelReport = (changes: Partial<FunnelReport> = {}): FunnelReport => ({
  installId: INSTALL_ID,
  sentAt: '2026-10-19T08:05:09.123Z',
  appVersion: '1.4.0',
  firstSeen: '2026-10-18',
  steps: { 'setup.welcome.shown': 2, 'setup.welcome.done': 14 },
  errors: { model: { disk_full: 1 } },
  librarySize: '51-200',
  setupQuit: { lastScreen: 'models', seconds: 95 },
  ...changes,
})
