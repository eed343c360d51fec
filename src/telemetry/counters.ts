import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { holdLock } from '../filesystem/holdLock.ts'
import { readJsonFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { isRecord } from '../shared/isRecord.ts'
import { textOr } from '../shared/textOr.ts'
import {
  EVENT_COUNTER_KEYS,
  type EventCounter,
  type TelemetryEvents,
  type TelemetryReport,
} from '../shared/usageReports.ts'

export const TELEMETRY_STATE_PATH = join(WORKBENCH_HOME, 'telemetry.json')

interface TelemetryState {
  /** Random, so that it says nothing about whose Mac this is. */
  installId: string
  installCreatedAt: string
  /** The UTC day of the last report that arrived. */
  lastSentDate: string | null
  /** The time of the last report of any kind that arrived, as this Mac told it. */
  lastReportAt?: string
  counters: TelemetryEvents
  /** A report that has no answer yet. Should the app end before it comes, nobody knows whether the report arrived. */
  unanswered?: TelemetryReport
  /** There once the user has said whether anything may be sent. */
  analyticsChoiceMade?: true
}

export const isCount = (value: unknown): value is number => Number.isInteger(value) && Number(value) >= 0

const isTime = (value: unknown): value is string => typeof value === 'string' && !!Date.parse(value)

const countersFrom = (counts: Record<string, unknown>) =>
  Object.fromEntries(
    EVENT_COUNTER_KEYS.map((key) => [key, isCount(counts[key]) ? counts[key] : 0]),
  ) as TelemetryEvents

function readStored() {
  const file = readJsonFile(TELEMETRY_STATE_PATH)
  return isRecord(file) && textOr(file.installId, '') ? file : null
}

/** Read anew each time, since a watcher in a process of its own counts in the same file. */
export function readTelemetryState(): TelemetryState {
  const stored = readStored() ?? {}
  const counts = isRecord(stored.counters) ? stored.counters : {}
  return {
    installId: textOr(stored.installId, randomUUID()),
    installCreatedAt: textOr(stored.installCreatedAt, new Date().toISOString()),
    lastSentDate: textOr(stored.lastSentDate, null),
    ...(isTime(stored.lastReportAt) && { lastReportAt: stored.lastReportAt }),
    counters: countersFrom(counts),
    ...(isRecord(stored.unanswered) && { unanswered: stored.unanswered as unknown as TelemetryReport }),
    ...(stored.analyticsChoiceMade === true && { analyticsChoiceMade: true }),
  }
}

const LOCK_WAIT_MS = 5000

/**
 * A watcher in a process of its own counts in the same file, and would write back what is changed here. Should it hold the
 * file for longer than it ever needs, a lost count is the smaller harm.
 */
function changeState(change: (state: TelemetryState) => TelemetryState) {
  const unlock = holdLock(`${TELEMETRY_STATE_PATH}.lock`, LOCK_WAIT_MS)
  try {
    replaceJsonFile(TELEMETRY_STATE_PATH, change(readTelemetryState()))
  } finally {
    unlock?.()
  }
}

/** Made on first use. Throws when it can't be kept, since another one would be another Mac. */
export function getInstallId() {
  if (!readStored()) changeState((state) => state)
  return readTelemetryState().installId
}

/** Counted whatever the user's choice: that only decides whether it's ever sent. */
export function incrementTelemetryCounter(key: EventCounter, amount = 1) {
  try {
    changeState((state) => ({
      ...state,
      counters: { ...state.counters, [key]: state.counters[key] + amount },
    }))
  } catch {
    // What is counted is done by now, and must not be told as failed.
  }
}

/** Drops what was counted for the next report, unsent. */
export const clearTelemetryCounters = () =>
  changeState(({ unanswered: _, ...state }) => ({ ...state, counters: countersFrom({}) }))

export const noteUnanswered = (report: TelemetryReport) =>
  changeState((state) => ({ ...state, unanswered: report }))

/** Forgets a report that got no answer. What it told stays due. */
export const forgetUnanswered = () => changeState(({ unanswered: _, ...state }) => state)

export const noteReportTime = (lastReportAt: string) => changeState((state) => ({ ...state, lastReportAt }))

/** What was counted while the report was on its way stays for the next one. */
export const markTelemetrySent = (lastSentDate: string, sent?: TelemetryEvents) =>
  changeState(({ unanswered: _, ...state }) => {
    const left = EVENT_COUNTER_KEYS.map((key) => [key, Math.max(0, state.counters[key] - (sent?.[key] ?? 0))])
    return { ...state, lastSentDate, counters: countersFrom(Object.fromEntries(left)) }
  })

/** What was held back until the user chose may be sent from now on, if they agreed. */
export function markAnalyticsChoiceMade() {
  if (readTelemetryState().analyticsChoiceMade) return
  changeState((state) => ({ ...state, analyticsChoiceMade: true }))
}

/** After a Start over it's still the same install, but nothing goes out until setup has asked again. */
export function forgetAnalyticsChoice() {
  if (!readTelemetryState().analyticsChoiceMade) return
  changeState(({ analyticsChoiceMade: _, ...state }) => state)
}
