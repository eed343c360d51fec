/*
 * Checks the stored telemetry state: the install id, the event counts and the mark of the user's
 * choice. The tests work on one path, changing the file through the counter functions or directly,
 * and read it back to see what was kept. The last one puts a folder at that path, so that nothing
 * can be stored.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { callInOwnProcess } from '../../test/ownProcess.ts'
import { writeJsonFile } from '../filesystem/jsonFile.ts'
import {
  clearTelemetryCounters,
  forgetAnalyticsChoice,
  getInstallId,
  incrementTelemetryCounter,
  markAnalyticsChoiceMade,
  markTelemetrySent,
  readTelemetryState,
  TELEMETRY_STATE_PATH,
} from './counters.ts'

test('the id is kept from the first time it is asked for', () => {
  const id = getInstallId()
  expect([getInstallId(), readTelemetryState().installId]).toEqual([id, id])
})

test('counts go on from what is stored, whoever stored it', () => {
  // Makes the file and its id, then is overwritten below. The next count gives 5 + 1 = 6; one that
  // went on from a remembered 3 would give 4.
  incrementTelemetryCounter('trashActions', 3)
  const { installId } = readTelemetryState()
  writeJsonFile(TELEMETRY_STATE_PATH, {
    installId,
    installCreatedAt: '2026-03-01T20:00:00.000Z',
    lastSentDate: '2026-03-02',
    counters: { trashActions: 5, analyzeRuns: -1, regroupRuns: 2.5, other: 1 },
    analyticsChoiceMade: true,
  })
  incrementTelemetryCounter('trashActions')
  // Counts of -1 and 2.5 read as 0, as do missing ones, and the unknown key "other" is dropped.
  expect(readTelemetryState()).toEqual({
    installId,
    installCreatedAt: '2026-03-01T20:00:00.000Z',
    lastSentDate: '2026-03-02',
    counters: {
      analyzeRuns: 0,
      analyzeErrors: 0,
      importErrors: 0,
      regroupRuns: 0,
      deviceSyncRuns: 0,
      trashActions: 6,
    },
    analyticsChoiceMade: true,
  })
})

test('a choice that is forgotten leaves the install and its counts as they were', () => {
  // Needs a stored state: without one, each read makes up a new id, and the comparisons below
  // would fail.
  const { analyticsChoiceMade: _, ...before } = readTelemetryState()
  markAnalyticsChoiceMade()
  expect(readTelemetryState()).toEqual({ ...before, analyticsChoiceMade: true })
  forgetAnalyticsChoice()
  expect(readTelemetryState()).toEqual(before)
})

test('a broken file starts anew', () => {
  // Cut off in the middle, so no id can be taken from it. The next count stores a whole new state
  // with an id of its own.
  writeFileSync(TELEMETRY_STATE_PATH, '{"installId": ""')
  incrementTelemetryCounter('analyzeRuns')
  expect(readTelemetryState()).toMatchObject({
    installId: expect.stringMatching(/^[\da-f-]{36}$/),
    lastSentDate: null,
    counters: { analyzeRuns: 1, trashActions: 0 },
  })
})

test('a report that arrived takes its counts along, but none that came in meanwhile', () => {
  clearTelemetryCounters()
  incrementTelemetryCounter('trashActions', 3)
  const sent = readTelemetryState().counters
  incrementTelemetryCounter('trashActions')
  // Of the 4 counted by now, the 3 that were sent are taken off, which leaves 1. For regroupRuns
  // the report claims more than is stored, and 0 - 1 is held at 0.
  markTelemetrySent('2026-03-02', { ...sent, regroupRuns: 1 })
  expect(readTelemetryState()).toMatchObject({
    lastSentDate: '2026-03-02',
    counters: { trashActions: 1, regroupRuns: 0 },
  })
})

test('two processes that count at once are one install, and lose nothing', async () => {
  // With no file to begin with, both processes also race to make the id. The lock spans reading
  // and writing, so the second finds the first one's id, and 60 + 60 counts add up to 120.
  rmSync(TELEMETRY_STATE_PATH, { force: true })
  const script = new URL('../../test/countEvents.ts', import.meta.url)
  const [one, other] = await Promise.all([1, 2].map(() => callInOwnProcess(script, 'countEvents', 60)))
  expect(one).toBe(other)
  expect(readTelemetryState()).toMatchObject({ installId: one, counters: { deviceSyncRuns: 120 } })
})

test('what the user did is no failure when it could not be counted', () => {
  // Without force this throws when there is no file, so one has to be there from before.
  rmSync(TELEMETRY_STATE_PATH)
  mkdirSync(TELEMETRY_STATE_PATH)
  incrementTelemetryCounter('trashActions')
  expect(readTelemetryState().counters.trashActions).toBe(0)
  // One that changes with every start would make many Macs of this one.
  expect(getInstallId).toThrow()
})
