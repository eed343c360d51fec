/*
 * Loads the stored usage reports and adds them up into one summary. Internal installs are taken
 * out first; then one pass over the reports counts versions and events and keeps the newest age
 * and last snapshot of each install, and a second pass over the installs adds up the libraries.
 * Event totals therefore grow with each report, while library totals count an install once.
 */
import {
  EVENT_COUNTER_KEYS,
  type EventCounter,
  librarySizeBucket,
  type TelemetryLibrarySnapshot,
  type TelemetryReport,
} from '../../src/shared/usageReports.ts'
import { addCounts, type Counts, noCounts } from './counts.ts'
import { loadRecords, type SpacesConfig } from './spaces.ts'
import { parseStoredTelemetry, type StoredTelemetry, TELEMETRY_PREFIX } from './telemetry.ts'

const DAY_MS = 24 * 60 * 60 * 1000
/** For a day that no calendar has. */
const LONG_AGO_DAYS = 9999

export interface TelemetrySummary extends Record<`${EventCounter}Total`, number> {
  installCount: number
  /**
   * Seven days old still counts, and so does a day that lies ahead.
   */
  activeInstalls7d: number
  activeInstalls28d: number
  /** Reports, not installs. */
  versionCounts: Counts
  contentStyleTotals: Counts
  componentTotals: Counts
  /**
   * Installs that never sent a snapshot are missing here, so the buckets can add up to less than
   * installCount.
   */
  librarySizeBuckets: Counts
  reportCount: number
}

/** Whole days from the start of a report's day; negative for a Mac whose clock is ahead. */
export function daysSince(date: string, now: Date) {
  const start = Date.parse(`${date}T00:00:00.000Z`)
  // Without the fallback, NaN would pass through Math.min below and wipe out the install's valid
  // age from its other reports.
  return Number.isNaN(start) ? LONG_AGO_DAYS : Math.floor((now.getTime() - start) / DAY_MS)
}

/** What is known of an install from all of its reports. */
interface Install {
  daysSinceReport: number
  snapshot: TelemetryLibrarySnapshot | undefined
}

/** Takes each install's reports in the order of their days: its library counts as the last one told it. */
export function aggregateTelemetrySummary(
  payloads: readonly TelemetryReport[],
  now = new Date(),
): TelemetrySummary {
  const installs = new Map<string, Install>()
  const versionCounts = noCounts()
  const eventTotals = noCounts()
  for (const { installId, reportDate, env, snapshot, events } of payloads) {
    const known = installs.get(installId)
    const age = daysSince(reportDate, now)
    // The age is the smallest in whatever order reports come, but the snapshot is the last one
    // given, so the order of days matters for it. A report without one leaves the earlier snapshot
    // in place.
    installs.set(installId, {
      daysSinceReport: Math.min(known?.daysSinceReport ?? age, age),
      snapshot: snapshot ?? known?.snapshot,
    })
    // A computed key makes an own property even for a version called __proto__, which the pattern
    // for short strings lets through.
    addCounts(versionCounts, { [env.appVersion]: 1 })
    addCounts(eventTotals, events ?? {})
  }

  const contentStyleTotals = noCounts()
  const componentTotals = noCounts()
  const librarySizeBuckets = noCounts()
  // Waits until the reports are through, because adding snapshots in the loop above would count a
  // library once for each report.
  for (const { snapshot } of installs.values()) {
    if (!snapshot) continue
    addCounts(librarySizeBuckets, { [librarySizeBucket(snapshot.recordingCount)]: 1 })
    addCounts(contentStyleTotals, snapshot.contentStyleCounts)
    addCounts(componentTotals, snapshot.componentCounts)
  }

  const activeWithin = (days: number) =>
    Array.from(installs.values()).filter(({ daysSinceReport }) => daysSinceReport <= days).length
  // A counter that no report told still gets a total, of 0.
  const totals = EVENT_COUNTER_KEYS.map((key) => [`${key}Total`, eventTotals[key] ?? 0] as const)
  return {
    installCount: installs.size,
    activeInstalls7d: activeWithin(7),
    activeInstalls28d: activeWithin(28),
    versionCounts,
    contentStyleTotals,
    componentTotals,
    librarySizeBuckets,
    ...(Object.fromEntries(totals) as Record<`${EventCounter}Total`, number>),
    reportCount: payloads.length,
  }
}

type IsInternal = (payload: StoredTelemetry) => boolean

/** One report from the makers' own Macs takes the whole install out. */
export function summarizeWithoutInternal(
  payloads: readonly StoredTelemetry[],
  isInternal: IsInternal,
  includeInternal: boolean,
  now = new Date(),
) {
  // Gathers the installs before filtering, since a marked report may come after unmarked ones of
  // the same install. Their number is given even when they are included.
  const internal = new Set(payloads.filter(isInternal).map(({ installId }) => installId))
  const counted = includeInternal ? payloads : payloads.filter(({ installId }) => !internal.has(installId))
  return { summary: aggregateTelemetrySummary(counted, now), internalInstalls: internal.size }
}

/**
 * A key holds the install and then the day, so in the order of keys an install's reports lie in
 * the order of days that aggregateTelemetrySummary needs.
 */
export const loadTelemetryPayloads = (config: SpacesConfig) =>
  loadRecords(config, TELEMETRY_PREFIX, parseStoredTelemetry)

export const buildTelemetrySummary = async (
  config: SpacesConfig,
  isInternal: IsInternal = () => false,
  includeInternal = false,
) => summarizeWithoutInternal(await loadTelemetryPayloads(config), isInternal, includeInternal)
