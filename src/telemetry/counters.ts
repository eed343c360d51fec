import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { readJsonFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { isRecord } from '../shared/isRecord.ts'
import { EVENT_COUNTER_KEYS, type EventCounter, type TelemetryEvents } from '../shared/usageReports.ts'

export const TELEMETRY_STATE_PATH = join(WORKBENCH_HOME, 'telemetry.json')

interface TelemetryState {
  /** Random, so that it says nothing about whose Mac this is. */
  installId: string
  installCreatedAt: string
  /** The UTC day of the last report that arrived. */
  lastSentDate: string | null
  counters: TelemetryEvents
  /** There once the user has said whether anything may be sent. */
  analyticsChoiceMade?: true
}

const isCount = (value: unknown) => Number.isInteger(value) && Number(value) >= 0
const textOr = <T>(value: unknown, otherwise: T) => (typeof value === 'string' ? value : otherwise)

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
    counters: countersFrom(counts),
    ...(stored.analyticsChoiceMade === true && { analyticsChoiceMade: true }),
  }
}

/** Made on first use. Throws when it can't be kept, since another one would be another Mac. */
export function getInstallId() {
  if (!readStored()) replaceJsonFile(TELEMETRY_STATE_PATH, readTelemetryState())
  return readTelemetryState().installId
}

/** Counted whatever the user's choice: that only decides whether it's ever sent. */
export function incrementTelemetryCounter(key: EventCounter, amount = 1) {
  const state = readTelemetryState()
  state.counters[key] += amount
  try {
    replaceJsonFile(TELEMETRY_STATE_PATH, state)
  } catch {
    // What is counted is done by now, and must not be told as failed.
  }
}

/** Drops what was counted for the next report, unsent. */
export function clearTelemetryCounters() {
  replaceJsonFile(TELEMETRY_STATE_PATH, { ...readTelemetryState(), counters: countersFrom({}) })
}

/** What was held back until the user chose may be sent from now on, if they agreed. */
export function markAnalyticsChoiceMade() {
  const state = readTelemetryState()
  if (!state.analyticsChoiceMade)
    replaceJsonFile(TELEMETRY_STATE_PATH, { ...state, analyticsChoiceMade: true })
}

/** After a Start over it's still the same install, but nothing goes out until setup has asked again. */
export function forgetAnalyticsChoice() {
  const { analyticsChoiceMade, ...state } = readTelemetryState()
  if (analyticsChoiceMade) replaceJsonFile(TELEMETRY_STATE_PATH, state)
}
