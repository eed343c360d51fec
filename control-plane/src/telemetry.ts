/*
 * Checks usage reports, rebuilds them from known fields and merges those of one day. The env,
 * snapshot and events parts each have a table of parsers that parseFields runs; null means a value
 * was refused, while undefined means a part was not given. Stored reports pass through the same
 * check as arriving ones, so a stricter rule here also turns away records that were stored before
 * it.
 */
import { CONTENT_STYLES } from '../../src/shared/contentStyles.ts'
import { isRecord } from '../../src/shared/isRecord.ts'
import {
  AUDIO_COMPONENTS,
  EVENT_COUNTER_KEYS,
  type TelemetryEnv,
  type TelemetryEvents,
  type TelemetryLibrarySnapshot,
  type TelemetryReport,
  WORD_COUNT_BUCKETS,
} from '../../src/shared/usageReports.ts'
import {
  isNonNegInt,
  isReportDay,
  isTextUpTo,
  isValidInstallId,
  isWholeUpTo,
  type Marked,
  parseMarked,
  parseShortString,
  unexpectedField,
} from './reportFields.ts'

export const TELEMETRY_PREFIX = 'telemetry/'

/**
 * One object for each install and day, so a second report of a day has to be merged with addToDay
 * before it is written. Both arguments must have passed the check, since they go into the key as
 * they are.
 */
export const buildTelemetryObjectKey = (installId: string, reportDate: string) =>
  `${TELEMETRY_PREFIX}${installId}/${reportDate}.json`

export type StoredTelemetry = TelemetryReport & Marked

const SHORT_STRING = /^[\w.+-]{1,64}$/
const OS_VERSION_STRING = /^[\w.+\s-]{1,64}$/
const MOST_RAM_GIB = 1024
/**
 * A new top-level field has to be added here too, or reports that carry it are refused.
 */
const REPORT_FIELDS = ['installId', 'reportDate', 'sentAt', 'env', 'snapshot', 'events']

/** How each field of a record is read: the value, or null when it doesn't pass. */
type FieldParsers<T> = { [Field in keyof T]: (value: unknown) => T[Field] | null }

/** The fields that a record has, and no others; null when one of them doesn't pass. */
function parseFields<T extends object>(raw: unknown, parsers: FieldParsers<T>) {
  if (!isRecord(raw)) return null
  // Walks the parsers, not the record, so an unknown field never reaches the result. A missing
  // field is handed to its parser as undefined, and the count and string parsers refuse that.
  const fields = Object.entries<(value: unknown) => unknown>(parsers).map(
    ([field, parse]) => [field, parse(raw[field])] as const,
  )
  // Compares with null and not for truthiness, because a count of 0 is valid.
  return fields.some(([, value]) => value === null) ? null : (Object.fromEntries(fields) as T)
}

const shortString = (value: unknown) => parseShortString(value, SHORT_STRING)
const count = (value: unknown) => (isNonNegInt(value) ? value : null)

/**
 * Keys may be missing, and an empty record passes, but an unknown key refuses the whole record
 * instead of being dropped: { Hummed: 1 } gives null for the content styles.
 */
export function parseCountRecord<Key extends string>(raw: unknown, allowedKeys: readonly Key[]) {
  if (!isRecord(raw) || unexpectedField(raw, allowedKeys) !== undefined) return null
  return Object.values(raw).every(isNonNegInt) ? ({ ...raw } as Partial<Record<Key, number>>) : null
}

const ENV: FieldParsers<TelemetryEnv> = {
  appVersion: shortString,
  osVersion: (value) => parseShortString(value, OS_VERSION_STRING),
  platform: shortString,
  arch: shortString,
  ramGiB: (value) => (isWholeUpTo(value, MOST_RAM_GIB) ? value : null),
  whisperBackend: shortString,
  whisperModel: shortString,
}

const SNAPSHOT: FieldParsers<TelemetryLibrarySnapshot> = {
  recordingCount: count,
  analyzedCount: count,
  transcribedCount: count,
  titledCount: count,
  trashedCount: count,
  songGroupCount: count,
  totalDurationSeconds: count,
  contentStyleCounts: (value) => parseCountRecord(value, CONTENT_STYLES),
  componentCounts: (value) => parseCountRecord(value, AUDIO_COMPONENTS),
  wordCountBuckets: (value) => parseCountRecord(value, WORD_COUNT_BUCKETS),
  titlesAccepted: count,
  titlesEdited: count,
}

/**
 * Built from the shared list of keys, so a counter added there becomes required here, in stored
 * reports as well.
 */
const EVENTS = Object.fromEntries(
  EVENT_COUNTER_KEYS.map((key) => [key, count]),
) as FieldParsers<TelemetryEvents>

const parseEnv = (raw: unknown) => parseFields(raw, ENV)
const parseSnapshot = (raw: unknown) => parseFields(raw, SNAPSHOT)
const parseEvents = (raw: unknown) => parseFields(raw, EVENTS)

/** Null stands for none, as a missing part does. */
const isGiven = (part: unknown) => part !== undefined && part !== null

type TelemetryCheck = { ok: true; payload: TelemetryReport } | { ok: false; error: string }

const refuse = (error: string): TelemetryCheck => ({ ok: false, error })

/** Reduces a report to what is known. Nothing else of it is ever stored. */
export function validateTelemetryPayload(raw: unknown): TelemetryCheck {
  if (!isRecord(raw)) return refuse('payload must be a JSON object')
  const { installId, reportDate, sentAt } = raw
  if (!isValidInstallId(installId)) return refuse('installId must be a UUID')
  if (!isReportDay(reportDate)) return refuse('reportDate must be YYYY-MM-DD')
  if (!isTextUpTo(sentAt, 40) || !sentAt) return refuse('sentAt must be an ISO timestamp')
  const env = parseEnv(raw.env)
  if (!env) return refuse('env fields are invalid')
  // Undefined for a part that was not given and null for a bad one: the next line refuses just the
  // second.
  const snapshot = isGiven(raw.snapshot) ? parseSnapshot(raw.snapshot) : undefined
  if (snapshot === null) return refuse('snapshot fields are invalid')
  const events = isGiven(raw.events) ? parseEvents(raw.events) : undefined
  if (events === null) return refuse('events fields are invalid')
  if (!snapshot && !events) return refuse('snapshot or events is required')
  // Comes last, so a bad known field is told first. It sees the top level alone; parseFields has
  // already dropped what was extra inside env, snapshot and events.
  const unexpected = unexpectedField(raw, REPORT_FIELDS)
  if (unexpected !== undefined) return refuse(`unexpected field: ${unexpected}`)
  const payload = {
    installId,
    reportDate,
    sentAt,
    env,
    ...(snapshot && { snapshot }),
    ...(events && { events }),
  }
  return { ok: true, payload }
}

export const parseStoredTelemetry = (raw: unknown): StoredTelemetry | null =>
  parseMarked(raw, (report) => {
    // The mark is not among REPORT_FIELDS, so the report must come here without it, or marked
    // reports would read as null.
    const check = validateTelemetryPayload(report)
    return check.ok ? check.payload : null
  })

function addEvents(earlier: TelemetryEvents | undefined, later: TelemetryEvents | undefined) {
  // With counts on one side alone, those stand as they are.
  if (!earlier || !later) return earlier ?? later
  return Object.fromEntries(
    EVENT_COUNTER_KEYS.map((key) => [key, earlier[key] + later[key]]),
  ) as TelemetryEvents
}

/**
 * The day's report once another arrived. Only the first of a day tells of the library, and each counts from where the one
 * before ended.
 */
export function addToDay(stored: StoredTelemetry, report: StoredTelemetry): StoredTelemetry {
  const snapshot = report.snapshot ?? stored.snapshot
  const events = addEvents(stored.events, report.events)
  // The order matters: the later report wins for sentAt and env, while a mark on the stored one
  // survives a report without it. Counts are added at each call, so a report may be merged just
  // once.
  return { ...stored, ...report, ...(snapshot && { snapshot }), ...(events && { events }) }
}
