/*
 * Takes usage and funnel reports from devices, and gives the administrator a summary of each. A
 * report passes the device check and its validation, gets the internal mark if its device key is
 * listed, and goes to keepReport, which merges it into the stored object or leaves that as it is.
 * The summaries load what was stored and set internal installs apart by that mark or by the
 * install id.
 */
import { requireKey } from '../credentials.ts'
import { requireDevice } from '../devices.ts'
import { funnelObjectKey, parseStoredFunnel, validateFunnelRecord } from '../funnel.ts'
import { loadFunnelRecords, summarizeFunnel } from '../funnelSummary.ts'
import { storeOf } from '../plane.ts'
import { Refusal } from '../refusal.ts'
import type { Marked } from '../reportFields.ts'
import { type Call, jsonBody, type Route } from '../route.ts'
import { updateJsonObject } from '../spaces.ts'
import {
  addToDay,
  buildTelemetryObjectKey,
  parseStoredTelemetry,
  validateTelemetryPayload,
} from '../telemetry.ts'
import { buildTelemetrySummary } from '../telemetrySummary.ts'

/** The makers' own Macs by the ids of their device keys or their installs, separated by commas. */
const isOwnMac = ({ plane }: Call, id: string) =>
  (plane.env.CONTROL_PLANE_OWN_MACS ?? '').split(',').some((own) => own.trim() === id)

type Sent = Marked & { installId: string; sentAt: string }

/**
 * The device key isn't part of a stored report, so a match by key shows only through the mark made
 * on arrival. Install ids are looked up at reading, so listing one also covers reports that were
 * stored earlier.
 */
const isInternal = (call: Call) => (report: Sent) =>
  report.internal === true || isOwnMac(call, report.installId)

const wantsInternal = ({ query }: Call) => query.get('includeInternal') === 'true'

/**
 * Stores a report. A signed request passes for some minutes however often it's sent, so one that isn't later than what is
 * stored changes nothing.
 */
async function keepReport<T extends Sent>(
  call: Call,
  objectKey: string,
  report: T,
  parse: (stored: unknown) => T | null,
  add: (stored: T, report: T) => T = (_, latest) => latest,
) {
  // The comparison belongs inside the update, where it sees the object that is about to be
  // replaced.
  await updateJsonObject(storeOf(call.plane), objectKey, (found) => {
    const stored = parse(found)
    // With nothing readable stored, the report becomes the object as it is, without add.
    if (!stored) return report
    // Times are compared as text, which needs one ISO form throughout. With 12:00 stored, a report
    // of 18:00 is added; the same one again isn't greater and gives undefined, which writes
    // nothing.
    return report.sentAt > stored.sentAt ? add(stored, report) : undefined
  })
  // A report that changed nothing gets the same answer, so a client that sends again sees success.
  return { status: 200, body: { ok: true } }
}

export const telemetryRoutes: readonly Route[] = [
  {
    method: 'POST',
    path: '/v1/telemetry',
    async handle(call) {
      // Comes before jsonBody, so a sender who is refused needn't have sent the body.
      const device = await requireDevice(call)
      const check = validateTelemetryPayload(await jsonBody(call))
      if (!check.ok) throw new Refusal(400, check.error)
      // Added after validation, which refuses the field from outside. If the device isn't listed,
      // false is spread, which adds no field.
      const report = { ...check.payload, ...(isOwnMac(call, device) && { internal: true as const }) }
      const objectKey = buildTelemetryObjectKey(report.installId, report.reportDate)
      return keepReport(call, objectKey, report, parseStoredTelemetry, addToDay)
    },
  },
  {
    method: 'POST',
    path: '/v1/telemetry/funnel',
    async handle(call) {
      const device = await requireDevice(call)
      const check = validateFunnelRecord(await jsonBody(call))
      if (!check.ok) throw new Refusal(400, check.error)
      const record = { ...check.record, ...(isOwnMac(call, device) && { internal: true as const }) }
      // Without an add function the later record replaces the stored one whole, where usage
      // reports are summed by addToDay.
      return keepReport(call, funnelObjectKey(record.installId), record, parseStoredFunnel)
    },
  },
  {
    method: 'GET',
    path: '/v1/telemetry/summary',
    async handle(call) {
      requireKey(call, 'CONTROL_PLANE_ADMIN_KEY')
      const store = storeOf(call.plane)
      return { status: 200, body: await buildTelemetrySummary(store, isInternal(call), wantsInternal(call)) }
    },
  },
  {
    method: 'GET',
    path: '/v1/telemetry/funnel',
    async handle(call) {
      requireKey(call, 'CONTROL_PLANE_ADMIN_KEY')
      const records = await loadFunnelRecords(storeOf(call.plane))
      // The usage summary is handed the predicate itself; here the records are filtered first, so
      // summarizeFunnel sees only those that count.
      const counted = wantsInternal(call) ? records : records.filter((record) => !isInternal(call)(record))
      return { status: 200, body: summarizeFunnel(counted) }
    },
  },
]
