/*
 * Pins down which funnel reports are accepted, with what words others are refused, and in what
 * order the steps stand. Most cases take one sample report and change a part of it, so a refusal
 * can be put down to that part. The last test covers what is kept: the object's key and the
 * reading of a stored record.
 */
import { expect, test } from 'vitest'
import { funnelReport } from '../test/sampleReports.ts'
import { FUNNEL_STEP_IDS, funnelObjectKey, parseStoredFunnel, validateFunnelRecord } from './funnel.ts'

const REPORT = funnelReport()
/**
 * 3,660 days of 86,400 seconds, the highest number of seconds that is accepted.
 */
const TEN_YEARS = 316_224_000

const codes = (count: number) =>
  Object.fromEntries(Array.from({ length: count }, (_, at) => [`code_${at}`, 1]))

test('the steps stand in the order in which people reach them', () => {
  // Eight screens with two steps each, five steps between those, and six firsts: 16 + 5 + 6.
  expect(FUNNEL_STEP_IDS).toHaveLength(27)
  expect(FUNNEL_STEP_IDS.slice(2, 11)).toEqual([
    'setup.models.shown',
    'model.download_started',
    'model.download_finished',
    'model.download_failed',
    'setup.models.done',
    'setup.help.shown',
    'setup.help.done',
    'setup.voiceMemos.shown',
    'fda.granted',
  ])
  expect(FUNNEL_STEP_IDS.slice(-7)).toEqual([
    'setup.ready.done',
    ...['import', 'transcribe', 'title', 'play', 'keep', 'share'].map((what) => `${what}.first`),
  ])
})

// The second case has a wrong id as well, which shows that unknown fields are looked for first.
// JSON.parse is needed for "__proto__": in an object literal it would concern the prototype and
// leave no key to refuse.
test.each<[string, unknown]>([
  ['payload must be a JSON object', []],
  ['unexpected field: note', { ...REPORT, installId: 'x', note: 1 }],
  ['installId must be a UUID', { ...REPORT, installId: 7 }],
  ['sentAt must be an ISO timestamp', { ...REPORT, sentAt: 'x'.repeat(41) }],
  ['appVersion is required', { ...REPORT, appVersion: '1'.repeat(41) }],
  ['firstSeen must be YYYY-MM-DD', { ...REPORT, firstSeen: '19.10.2026' }],
  ['steps must be an object', { ...REPORT, steps: [] }],
  [`unknown step: ${'s'.repeat(40)}`, { ...REPORT, steps: { ['s'.repeat(60)]: 1 } }],
  ['unknown step: constructor', { ...REPORT, steps: { constructor: 1 } }],
  ['step play.first must be whole seconds', { ...REPORT, steps: { 'play.first': TEN_YEARS + 1 } }],
  ['step play.first must be whole seconds', { ...REPORT, steps: { 'play.first': 12.5 } }],
  ['errors must be an object', { ...REPORT, errors: null }],
  ['unknown error step: play', { ...REPORT, errors: { play: {} } }],
  ['errors for model are invalid', { ...REPORT, errors: { model: codes(21) } }],
  ['errors for model are invalid', { ...REPORT, errors: { model: 3 } }],
  ['error codes must be short stable ids', { ...REPORT, errors: { model: { ENOSPC: 1 } } }],
  ['error codes must be short stable ids', { ...REPORT, errors: { model: JSON.parse('{"__proto__": 1}') } }],
  ['error counts must be whole numbers', { ...REPORT, errors: { model: { other: 1_000_001 } } }],
  ['librarySize must be a bucket', { ...REPORT, librarySize: null }],
  ['setupQuit is invalid', { ...REPORT, setupQuit: null }],
  ['setupQuit is invalid', { ...REPORT, setupQuit: { lastScreen: 'models' } }],
  ['setupQuit is invalid', { ...REPORT, setupQuit: { lastScreen: 'tour', seconds: 1 } }],
  ['setupQuit is invalid', { ...REPORT, setupQuit: { lastScreen: 'models', seconds: 1, title: 'x' } }],
])('a funnel record is refused with "%s"', (error, report) => {
  expect(validateFunnelRecord(report)).toEqual({ ok: false, error })
})

test('a funnel record is accepted up to its limits and as older apps send it', () => {
  // Both fields may be left out, and an empty sentAt is accepted too.
  const { librarySize, setupQuit, ...least } = funnelReport({ sentAt: '', steps: {}, errors: {} })
  // Twenty named codes fit beside "other", which isn't counted among them; 21 are refused above.
  const most = funnelReport({
    steps: { 'setup.help.shown': TEN_YEARS },
    errors: { ready: {}, model: { ...codes(20), other: 1_000_000 } },
    setupQuit: { lastScreen: 'ready', seconds: 0 },
  })
  for (const report of [least, most]) {
    expect(validateFunnelRecord(report)).toEqual({ ok: true, record: report })
  }
})

test('an install has one record, which keeps its mark', () => {
  // The sample's id is in lower case, so both spellings lead to one object.
  expect(funnelObjectKey(REPORT.installId.toUpperCase())).toBe(`telemetry-funnel/${REPORT.installId}.json`)
  expect(parseStoredFunnel({ ...REPORT, internal: true })).toEqual({ ...REPORT, internal: true })
  // A 1 in place of true is dropped and the report stays readable, whereas an unknown step makes
  // the whole record null.
  expect(parseStoredFunnel({ ...REPORT, internal: 1 })).toEqual(REPORT)
  expect(parseStoredFunnel({ ...REPORT, steps: { gone: 1 } })).toBeNull()
})
