import type { ContentStyle } from './contentStyles.ts'

/** What a recording may be made of, as its analysis names it. */
export const AUDIO_COMPONENTS = [
  'singing_vocal',
  'humming',
  'spoken_voice',
  'guitar',
  'keyboard',
  'drums',
  'music',
] as const
export type AudioComponent = (typeof AUDIO_COMPONENTS)[number]

export const WORD_COUNT_BUCKETS = ['0', '1-10', '11-50', '51-200', '201+'] as const
export type WordCountBucket = (typeof WORD_COUNT_BUCKETS)[number]

export const LIBRARY_SIZE_BUCKETS = ['0', '1-50', '51-200', '201-1000', '1001+'] as const
export type LibrarySizeBucket = (typeof LIBRARY_SIZE_BUCKETS)[number]

/** The first bucket that ends at the count or above it; the last one has no end. */
const bucketAt = (ends: readonly number[], count: number) => {
  const at = ends.findIndex((end) => count <= end)
  return at < 0 ? ends.length : at
}

export const wordCountBucket = (words: number) =>
  WORD_COUNT_BUCKETS[bucketAt([0, 10, 50, 200], words)] as WordCountBucket

export const librarySizeBucket = (recordings: number) =>
  LIBRARY_SIZE_BUCKETS[bucketAt([0, 50, 200, 1000], recordings)] as LibrarySizeBucket

/** What is counted between two reports. */
export const EVENT_COUNTER_KEYS = [
  'analyzeRuns',
  'analyzeErrors',
  'importErrors',
  'regroupRuns',
  'deviceSyncRuns',
  'trashActions',
] as const
export type EventCounter = (typeof EVENT_COUNTER_KEYS)[number]
export type TelemetryEvents = Record<EventCounter, number>

export interface TelemetryEnv {
  appVersion: string
  osVersion: string
  platform: string
  arch: string
  /** Whole GiB. */
  ramGiB: number
  whisperBackend: string
  whisperModel: string
}

export interface TelemetryLibrarySnapshot {
  recordingCount: number
  analyzedCount: number
  transcribedCount: number
  titledCount: number
  trashedCount: number
  songGroupCount: number
  totalDurationSeconds: number
  contentStyleCounts: Partial<Record<ContentStyle, number>>
  componentCounts: Partial<Record<AudioComponent, number>>
  wordCountBuckets: Partial<Record<WordCountBucket, number>>
  titlesAccepted: number
  titlesEdited: number
}

/** The daily report of a Mac whose user agreed to it: names and numbers, never a title, a word or a path. */
export interface TelemetryReport {
  /** Random, so that it says nothing about whose Mac this is. */
  installId: string
  /** The UTC day, YYYY-MM-DD. */
  reportDate: string
  sentAt: string
  env: TelemetryEnv
  snapshot?: TelemetryLibrarySnapshot
  /** Since the last report. */
  events?: TelemetryEvents
}

/** What an error may be counted under: a stable id, never a message. Any other error is counted as "other". */
export const FUNNEL_ERROR_CODE = /^[a-z0-9][a-z0-9_.-]{0,47}$/
export const OTHER_ERROR = 'other'

/** Ten years. Whatever is said to have taken longer is refused, and the whole report with it. */
export const MAX_FUNNEL_SECONDS = 10 * 366 * 24 * 60 * 60

/** How far an install has come in setup and first use. Each report tells all of it and replaces the one before. */
export interface FunnelReport {
  installId: string
  sentAt: string
  appVersion: string
  /** The install's first UTC day, YYYY-MM-DD. */
  firstSeen: string
  /** Seconds after install at which each step was first reached. */
  steps: Record<string, number>
  /** How often each error code was met, by the place where. */
  errors: Record<string, Record<string, number>>
  /** When the first recordings arrived. */
  librarySize?: LibrarySizeBucket
  /** The last time the app was quit during setup. */
  setupQuit?: { lastScreen: string; seconds: number }
}
