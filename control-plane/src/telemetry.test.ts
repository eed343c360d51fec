/*
 * Pins the exact answers of the report check, for arriving and for stored reports, and the merging
 * of two reports of one day. Each case lays a small change over the valid sample report, so its
 * answer can be traced to that change.
 */
import { expect, test } from 'vitest'
import { ENV, EVENTS, SNAPSHOT, usageReport } from '../test/sampleReports.ts'
import { addToDay, parseStoredTelemetry, validateTelemetryPayload } from './telemetry.ts'

const REPORT = usageReport()
/**
 * Events with one counter missing. Counters have no default, so this is refused rather than read
 * as zero.
 */
const { trashActions, ...withoutTrash } = EVENTS

// Limits are overstepped by one: 41 characters where 40 pass, 1025 GiB where 1024 pass. Rows with
// two faults pin the order of the checks: a bad installId is told before the extra field, and of
// two extra fields the first is named.
test.each<[string, unknown]>([
  ['payload must be a JSON object', null],
  ['payload must be a JSON object', [REPORT]],
  ['installId must be a UUID', { ...REPORT, installId: `${REPORT.installId}/../x` }],
  ['installId must be a UUID', { ...REPORT, installId: 'constructor', note: 'an extra field' }],
  ['reportDate must be YYYY-MM-DD', { ...REPORT, reportDate: '2026-10-19\n' }],
  ['sentAt must be an ISO timestamp', { ...REPORT, sentAt: '' }],
  ['sentAt must be an ISO timestamp', { ...REPORT, sentAt: 'x'.repeat(41) }],
  ['env fields are invalid', { ...REPORT, env: undefined }],
  ['env fields are invalid', { ...REPORT, env: { ...ENV, ramGiB: 1025 } }],
  ['env fields are invalid', { ...REPORT, env: { ...ENV, ramGiB: 15.5 } }],
  ['env fields are invalid', { ...REPORT, env: { ...ENV, appVersion: '1.4 beta' } }],
  ['env fields are invalid', { ...REPORT, env: { ...ENV, whisperModel: '' } }],
  [
    'snapshot fields are invalid',
    { ...REPORT, snapshot: { ...SNAPSHOT, contentStyleCounts: { Hummed: 1 } } },
  ],
  ['snapshot fields are invalid', { ...REPORT, snapshot: { ...SNAPSHOT, componentCounts: { guitar: -1 } } }],
  ['snapshot fields are invalid', { ...REPORT, snapshot: { ...SNAPSHOT, titledCount: 2.5 } }],
  ['events fields are invalid', { ...REPORT, events: withoutTrash }],
  ['snapshot or events is required', { ...REPORT, snapshot: null, events: null }],
  ['unexpected field: internal', { ...REPORT, internal: true, note: 'x' }],
])('a usage report is refused with "%s"', (error, report) => {
  expect(validateTelemetryPayload(report)).toEqual({ ok: false, error })
})

test('a usage report is reduced to the known fields', () => {
  // Length and memory lie exactly on their limits. The extra fields stand inside env, snapshot and
  // events, where they are dropped; at the top level they would be refused.
  const sent = {
    ...REPORT,
    sentAt: 'x'.repeat(40),
    env: { ...ENV, ramGiB: 1024, userName: 'ada' },
    snapshot: { ...SNAPSHOT, contentStyleCounts: {}, titles: ['Blue hour'] },
    events: { ...EVENTS, other: 1 },
  }
  expect(validateTelemetryPayload(sent)).toEqual({
    ok: true,
    payload: {
      ...REPORT,
      sentAt: sent.sentAt,
      env: { ...ENV, ramGiB: 1024 },
      snapshot: { ...SNAPSHOT, contentStyleCounts: {} },
    },
  })
  const { snapshot, ...eventsOnly } = REPORT
  expect(validateTelemetryPayload({ ...REPORT, snapshot: null })).toEqual({ ok: true, payload: eventsOnly })
})

test('a stored report keeps its mark only when it has exactly that', () => {
  expect(parseStoredTelemetry({ ...REPORT, internal: true })).toEqual({ ...REPORT, internal: true })
  // A mark other than true is dropped, and the report itself stays good.
  expect(parseStoredTelemetry({ ...REPORT, internal: 'yes' })).toEqual(REPORT)
  expect(parseStoredTelemetry({ ...REPORT, env: undefined })).toBeNull()
  expect(parseStoredTelemetry(null)).toBeNull()
})

test('a later report of the day adds its counts and leaves what is known of the library', () => {
  const { snapshot, ...later } = usageReport({
    sentAt: '2026-10-19T20:00:00.000Z',
    env: { ...ENV, appVersion: '1.5.0' },
  })
  // Analyze runs 2 + 2 = 4, regroup runs 1 + 1 = 2, trash actions 12 + 12 = 24. The mark comes
  // from the stored report, sentAt and env from the later one.
  expect(addToDay({ ...REPORT, internal: true }, later)).toEqual({
    ...later,
    internal: true,
    snapshot,
    events: { ...EVENTS, analyzeRuns: 4, regroupRuns: 2, trashActions: 24 },
  })
})
