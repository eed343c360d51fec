/*
 * Runs the whole benchmark over a small library of three recordings and checks what it prints,
 * reports, writes to disk and keeps in the index. One recording has a name, one has a name but no
 * readable sound, and one has no name, so that scored, failed and unscored rows all occur. The
 * later runs use the index that the first one filled, so their order matters.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { makeMemoLibrary, TITLE } from '../../test/memoLibrary.ts'
import { writeSpeechModel } from '../../test/models/speechModel.ts'
import { listTitleInferences } from '../database/titleInferences.ts'
import { withIndex } from '../database/withIndex.ts'
import { WORKBENCH_CACHE_DIR } from '../filesystem/paths.ts'
import { modelFilePath } from '../runtime/models.ts'
import { whisperModel } from '../settings/env.ts'
import { SYNCED_STORE_RECORDINGS_DIR } from '../voice-memos/syncedStore.ts'
import { runTitleBenchmark } from './benchmark.ts'

const HOOK = 'Take me down to the river'
/**
 * The hook comes three times, which is why the refrain titler is expected to answer with that
 * line.
 */
const SONG = [HOOK, 'The lights are low tonight', HOOK, 'And nobody is in sight', HOOK]

/**
 * Collects what the run prints instead of showing it. The report is awaited first in the object,
 * so the lines are read when the run is over, and the spy is removed even if it throws.
 */
async function benchmark(options: Parameters<typeof runTitleBenchmark>[0]) {
  const print = vi.spyOn(console, 'error').mockImplementation(() => {})
  try {
    return { report: await runTitleBenchmark(options), lines: print.mock.calls.map(([line]) => String(line)) }
  } finally {
    print.mockRestore()
  }
}

test('every titler names the same words, and comes as near as it comes to the hidden title', async () => {
  // Without a provider the run must stop before it touches anything.
  await expect(runTitleBenchmark()).rejects.toThrow(/^No title provider available: download the title model/)
  const named = { encryptedTitle: 'River Lights', labelForSorting: 'River Lights', durationSeconds: 12 }
  await makeMemoLibrary(['named-memo', 'broken-memo', 'nameless'], undefined, [
    named,
    { ...named, durationSeconds: 11 },
    { durationSeconds: 20 },
  ])
  // Overwrites the audio with text, so that ffmpeg fails on this one recording while the others go
  // on.
  writeFileSync(join(SYNCED_STORE_RECORDINGS_DIR, 'broken-memo.m4a'), 'no sound')
  const lines = SONG.map((text, at) => ({ from: at * 0.8, to: at * 0.8 + 0.8, text }))
  writeSpeechModel(modelFilePath(whisperModel()) ?? '', lines)

  // No strategy has the id `else`, so it is dropped and three samples give three tasks, not six.
  const strategies = ['contiguous_15', 'else']
  // The named memo comes before the broken one because 12 seconds are longer than 11 and both are
  // in the same length group.
  const { report, lines: printed } = await benchmark({ strategies })
  const ms = String.raw`\d+ms`
  expect(printed).toEqual([
    'Providers under test: local-refrain, local',
    '[1/3] semantic named-me… strategy=contiguous_15 truth="River Lights"',
    expect.stringMatching(`^  transcript: ${SONG.join('\n').length} chars, kind=speech, ${ms}$`),
    expect.stringMatching(`^  → local-refrain: ready title="Take Me Down To The River" sim=0\\.20 ${ms}$`),
    expect.stringMatching(`^  → local: ready title="${TITLE}" sim=0\\.33 ${ms}$`),
    '[2/3] semantic broken-m… strategy=contiguous_15 truth="River Lights"',
    expect.stringMatching(/^ {2}→ transcribe failed: ffmpeg failed/),
    '[3/3] generic nameless… strategy=contiguous_15 truth="New Recording"',
    expect.stringMatching(/^ {2}transcript: /),
    expect.stringMatching(/^ {2}→ local-refrain: ready title="Take Me .*" sim=n\/a /),
    expect.stringMatching(/^ {2}→ local: ready title=".*" sim=n\/a /),
    `Wrote report: ${join(WORKBENCH_CACHE_DIR, 'title-benchmark-latest.json')}`,
  ])
  // The broken memo counts as a sample, but not as speech, since its words were never heard.
  expect(report).toMatchObject({
    ...{ cohortSize: 3, semanticCount: 2, genericCount: 1, baselineProvider: 'local' },
    speechKinds: { speech: 2 },
    recommendation: { defaultStrategyId: 'contiguous_15', providerRationale: expect.any(String) },
  })
  expect(JSON.parse(readFileSync(join(WORKBENCH_CACHE_DIR, 'title-benchmark-latest.json'), 'utf8'))).toEqual(
    report,
  )
  // A persisted run reports the rows as read back from the index. The broken memo has one row
  // without a titler, the others have one for each titler.
  const stored = withIndex(listTitleInferences)
  expect(report.rows).toEqual(stored)
  expect(stored.map(({ sourceId, llmProvider, status }) => [sourceId, llmProvider, status])).toEqual([
    ['named-memo', 'local-refrain', 'ready'],
    ['named-memo', 'local', 'ready'],
    ['broken-memo', null, 'failed'],
    ['nameless', 'local-refrain', 'ready'],
    ['nameless', 'local', 'ready'],
  ])

  // No task is left here, so the recommendation falls back to the first strategy, and the index
  // must keep its rows.
  const notKept = await benchmark({ strategies: ['else'], persist: false })
  expect(notKept.report).toMatchObject({ rows: [], recommendation: { defaultStrategyId: 'contiguous_15' } })
  expect(withIndex(listTitleInferences)).toEqual(stored)
  // The same empty run with persistence on still clears the index.
  await benchmark({ strategies: ['else'] })
  expect(withIndex(listTitleInferences)).toEqual([])
})
