/*
 * Drives the registry as a batch run would: begins a run, reports made-up events to its handle,
 * and reads back the snapshot, the ledger and the counts. The registry keeps its current run and
 * its run number in module state, which these tests share. So each test has to end the run it
 * began, or the next begin is refused, and the first test has to stay first, since it expects that
 * no run has been begun yet.
 */
import { expect, test, vi } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import { setRecordingLabels } from '../database/labels.ts'
import { updateUserTranscript } from '../database/userTranscripts.ts'
import type { BatchRunProgress } from '../processing/batchProgress.ts'
import type { AnalyzeRunSummary } from '../shared/analyzeRun.ts'
import {
  AnalyzeRunConflictError,
  analyzeRunCounts,
  analyzeRunInProgress,
  analyzeRunSnapshot,
  beginAnalyzeRun,
  commandAnalyzeRun,
  stopAnalyzeRun,
} from './analyzeRunRegistry.ts'

/**
 * The cast is enough because the registry reads only the cancelled flag and otherwise hands the
 * summary on as it is.
 */
const ended = (cancelled = false) => ({ cancelled }) as AnalyzeRunSummary
const begin = () => beginAnalyzeRun({ percent: 10, force: false })
const snapshot = () => {
  const run = analyzeRunSnapshot()
  if (!run) throw new Error('There is no run')
  return run
}

const TIER = { tierIndex: 1, tierCount: 2, tierLabel: 'Under 1 min' }
const MEMORY = { freeMemBytes: 1, totalMemBytes: 2 }
const BYTES = { totalBytes: 100, budgetBytes: 50, selectedBytes: 60 }

/**
 * Bears both a sourceId and an index, which is what makes the registry count a take as finished.
 */
const heard = (sourceId: string, index: number, names = {}): BatchRunProgress => ({
  phase: 'item',
  index,
  total: 60,
  sourceId,
  ...names,
  ok: true,
  contentStyle: 'Sung',
  confidence: 1,
  okCount: index,
  bytesProcessed: index,
  ...BYTES,
  ...TIER,
  ...MEMORY,
})
/**
 * Has an index but no sourceId, so it moves the progress and leaves the ledger alone.
 */
const titlesBegin: BatchRunProgress = { phase: 'titles', index: 0, total: 3, ...TIER }
/**
 * Has a sourceId but no index: the take is in hand, not finished.
 */
const atStep = (sourceId: string, names = {}): BatchRunProgress => ({
  phase: 'titles',
  currentStep: 'transcribing',
  sourceId,
  ...names,
  ...TIER,
  ...MEMORY,
})
const titled = (sourceId: string, index: number, names = {}): BatchRunProgress => ({
  phase: 'titles',
  index,
  total: 3,
  sourceId,
  ...names,
  ...TIER,
})

test('one run goes on at a time; the last one stays readable until the next', async () => {
  expect(analyzeRunSnapshot()).toBeNull()
  expect(commandAnalyzeRun('pause')).toBeNull()
  // With nothing to wait for, even a timeout of zero succeeds, as the deadline is looked at only
  // while a run is active.
  expect(await stopAnalyzeRun(0)).toBe(true)

  const first = begin()
  expect(snapshot()).toMatchObject({ state: 'running', active: true, kind: 'library', takesTotal: 0 })
  expect(commandAnalyzeRun('pause')).toEqual({ changed: true, state: 'paused' })
  expect(begin).toThrow(AnalyzeRunConflictError)
  expect(commandAnalyzeRun('cancel')).toEqual({ changed: true, state: 'cancelled' })
  expect(commandAnalyzeRun('pause')).toEqual({ changed: false, state: 'cancelled' })
  // The take in hand isn't finished yet.
  expect(snapshot()).toMatchObject({ state: 'cancelled', active: true, finishedAt: null })
  expect(begin).toThrow('An analyze run is already in progress')
  first.finishOk(ended(true))
  expect(snapshot()).toMatchObject({ state: 'cancelled', active: false, finishedAt: expect.any(String) })
  expect(commandAnalyzeRun('resume')).toBeNull()

  const second = begin()
  // The number at the end of the id counts runs of this process. The two refused attempts above
  // took none, because the conflict is thrown before a handle is made.
  expect(second.runId.split('-').at(-1)).toBe('2')
  second.report(heard('a', 1))
  second.finishFailed(new Error('The disk is full'))
  expect(snapshot()).toMatchObject({
    state: 'failed',
    error: 'The disk is full',
    result: null,
    progress: { phase: 'analyzing', index: 1 },
  })
})

test('a run that is stopped is waited for, but not for ever', async () => {
  const run = begin()
  // The deadline has passed at the first look, so this returns without sleeping, but the cancel
  // has already been given.
  expect(await stopAnalyzeRun(0)).toBe(false)
  expect(run.control.cancelled).toBe(true)
  // Not awaited yet: the call finds the run active and goes to sleep for 1 ms, and the run ends in
  // the meantime.
  const stopped = stopAnalyzeRun(60_000, 1)
  run.finishOk(ended(true))
  expect(await stopped).toBe(true)
})

test('the progress follows the take in hand, and tells nothing of the one before under its name', () => {
  const run = begin()
  run.report({ phase: 'start', total: 4, tierCount: 2, ...BYTES })
  expect(snapshot().progress).toMatchObject({ phase: 'analyzing', total: 4, selectedBytes: 60 })
  run.report(heard('a', 4, { currentTitle: 'River', currentTakeName: 'New Recording 4' }))
  run.report(titlesBegin)
  // The start of the titles names no take, so the last one heard stays in hand with its title.
  expect(snapshot().progress).toMatchObject({ phase: 'titling', index: 0, total: 3, currentTitle: 'River' })
  run.report(titled('a', 1, { currentTitle: 'River', newTitle: 'Down to the river' }))
  expect(snapshot().progress).toMatchObject({ index: 1, currentNewTitle: 'Down to the river' })
  // Another take without names clears the three names, while the index stays at 1 because this
  // event tells none.
  run.report(atStep('b'))
  expect(snapshot().progress).toMatchObject({
    index: 1,
    currentSourceId: 'b',
    currentTitle: null,
    currentTakeName: null,
    currentNewTitle: null,
    currentStep: 'transcribing',
  })
  const nextTier = { label: '1–3 min', fileCount: 2, totalDurationSeconds: 200, etaSeconds: null }
  run.report({ phase: 'awaiting', nextTier, ...TIER, ...MEMORY })
  expect(snapshot().progress).toMatchObject({ phase: 'awaiting', nextTier })
  run.report({ phase: 'grouping' })
  expect(snapshot().progress).toMatchObject({ phase: 'grouping', nextTier: null, currentStep: null })
  // Asked separately, since toMatchObject would pass over a field too many.
  expect(Object.keys(snapshot().progress)).not.toContain('budgetBytes')
  run.finishOk(ended())
  // No event of the phase done was reported; finishOk sets it itself.
  expect(snapshot()).toMatchObject({ state: 'done', progress: { phase: 'done' } })
})

test('each finished take counts once, and the last fifty are told with their titles', () => {
  const run = begin()
  // The ledger now holds take-11 to take-60, while the count goes on to 60.
  for (let n = 1; n <= 60; n++) run.report(heard(`take-${n}`, n, { currentTitle: `Take ${n}` }))
  run.report(atStep('take-60'))
  run.report(titled('take-60', 1, { newTitle: 'River' }))
  run.report(atStep('never-heard'))
  expect(snapshot().takesDone).toBe(60)
  // Its index makes this take the 61st. It pushes take-11 out of the ledger, which stays at 50.
  run.report(titled('never-heard', 2))
  const { takesDone, ledger } = snapshot()
  expect(takesDone).toBe(61)
  expect(ledger).toHaveLength(50)
  // The title 'Take 60' is still there because the titled event left currentTitle out, and an
  // absent title doesn't overwrite the one in the ledger.
  expect(ledger.slice(-2)).toEqual([
    { sourceId: 'take-60', title: 'Take 60', takeName: null, newTitle: 'River', at: expect.any(String) },
    { sourceId: 'never-heard', title: null, takeName: null, newTitle: null, at: expect.any(String) },
  ])
  run.finishOk(ended())
})

test('the kinds of takes are counted as they are finished, and their words once they are there', () => {
  const index = openTestIndex()
  setRecordingLabels(index, [
    { sourceId: 'a', tags: ['Sung', 'guitar'] },
    { sourceId: 'b', tags: ['drums'] },
  ])
  const run = begin()
  run.report(heard('a', 1))
  expect(analyzeRunCounts(index)).toMatchObject({ songs: 1, instrumentals: 0 })
  // Watched only from here on: the count before had to query, and this one must do with what it
  // remembers, as no take was finished in between.
  const read = vi.spyOn(index, 'prepare')
  expect(analyzeRunCounts(index)).toMatchObject({ songs: 1 })
  expect(read).not.toHaveBeenCalled()
  run.report(heard('b', 2))
  expect(analyzeRunCounts(index)).toMatchObject({ songs: 1, instrumentals: 1, lyricsFound: 0 })

  updateUserTranscript(index, 'a', [{ t: 0, text: 'We walked' }], { speechKindIfNew: 'lyrics' })
  // Telling the take again marks it to be read afresh. Without this event the count would keep the
  // kind it remembered from before the words were there.
  run.report(titled('a', 1))
  expect(analyzeRunCounts(index)).toMatchObject({ songs: 1, instrumentals: 1, lyricsFound: 1 })
  run.finishOk(ended())
  expect(analyzeRunInProgress()).toBe(false)
})
