/*
 * Checks the age of a report, the totals over several installs and the exclusion of internal ones,
 * against a fixed clock. The expected numbers follow from the sample report, so a change to the
 * samples changes them as well.
 */
import { expect, test } from 'vitest'
import { ENV, EVENTS, SNAPSHOT, usageReport } from '../test/sampleReports.ts'
import { aggregateTelemetrySummary, daysSince, summarizeWithoutInternal } from './telemetrySummary.ts'

const NOW = new Date('2026-10-19T15:00:00.000Z')

// NOW is 15 hours into its day: 12 October began 7 days and 15 hours before, which gives 7, and 20
// October begins 9 hours later, which rounds down to -1. Day 30 of February rolls over to 2 March,
// 231 days back; month 13 and day 0 don't parse.
test.each([
  ['2026-10-12', 7],
  ['2026-10-11', 8],
  ['2026-10-20', -1],
  ['2026-02-30', 231],
  ['2026-13-01', 9999],
  ['2026-10-00', 9999],
])('a report of %s is %d days old', (day, age) => {
  expect(daysSince(day, NOW)).toBe(age)
})

test('the summary tells of each library once, as it was last, and of every report', () => {
  const { snapshot, ...withoutSnapshot } = usageReport({ reportDate: '2026-10-19' })
  // The last report of the install called old is 27 days old, so it is active within 28 days but
  // not within 7. The other install's last report has no snapshot, so its 1001 recordings stay
  // known from the day before that report.
  const reports = [
    usageReport({ installId: 'old', reportDate: '2026-09-01', env: { ...ENV, appVersion: 'constructor' } }),
    usageReport({ installId: 'old', reportDate: '2026-09-22', env: { ...ENV, appVersion: '__proto__' } }),
    usageReport({ reportDate: '2026-10-11', snapshot: { ...SNAPSHOT, recordingCount: 1000 } }),
    usageReport({
      reportDate: '2026-10-12',
      snapshot: { ...SNAPSHOT, recordingCount: 1001, contentStyleCounts: { Sung: 1, Mixed: 0 } },
    }),
    withoutSnapshot,
  ]
  const summary = aggregateTelemetrySummary(reports, NOW)
  // JSON.parse makes an own key of __proto__, where an object literal would set the prototype.
  // Sung is 50 + 1 from two libraries, while analyze runs are 2 from each of five reports.
  expect(JSON.parse(JSON.stringify(summary))).toEqual({
    installCount: 2,
    activeInstalls7d: 1,
    activeInstalls28d: 2,
    versionCounts: JSON.parse('{"constructor": 1, "__proto__": 1, "1.4.0": 3}'),
    contentStyleTotals: { Sung: 51, Guitar: 30, Mixed: 0 },
    componentTotals: { singing_vocal: 100, guitar: 122 },
    librarySizeBuckets: { '51-200': 1, '1001+': 1 },
    analyzeRunsTotal: 10,
    analyzeErrorsTotal: 0,
    importErrorsTotal: 0,
    regroupRunsTotal: 5,
    deviceSyncRunsTotal: 0,
    trashActionsTotal: 5 * EVENTS.trashActions,
    reportCount: 5,
  })
})

test('one internal report takes its whole install out of the summary', () => {
  const reports = [
    usageReport({ installId: 'ours' }),
    { ...usageReport({ installId: 'ours' }), internal: true as const },
    usageReport(),
  ]
  const summarize = (includeInternal: boolean) =>
    summarizeWithoutInternal(reports, ({ internal }) => internal === true, includeInternal, NOW)
  // The first report of ours has no mark and still goes, which leaves one of three.
  expect(summarize(false)).toMatchObject({
    summary: { installCount: 1, reportCount: 1 },
    internalInstalls: 1,
  })
  expect(summarize(true)).toMatchObject({ summary: { installCount: 2, reportCount: 3 }, internalInstalls: 1 })
})
