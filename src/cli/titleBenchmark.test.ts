/*
 * Runs the benchmark command against a made-up memo library and checks the JSON that it prints.
 * The summary helper takes a command line as one string, silences both console streams and parses
 * the last thing logged. The options are tested through their effect on the counts, so parsing,
 * benchmark and rounding are covered together.
 */
import { expect, test, vi } from 'vitest'
import { makeMemoLibrary, TITLE } from '../../test/memoLibrary.ts'
import { runTitleBenchmarkCommand } from './titleBenchmark.ts'

async function summary(line: string) {
  const print = vi.spyOn(console, 'log').mockImplementation(() => {})
  const note = vi.spyOn(console, 'error').mockImplementation(() => {})
  try {
    await runTitleBenchmarkCommand(line.split(' '))
    // The last call is an array with one text in it, and String of such an array is that text
    // itself, so it can be parsed as it stands.
    return JSON.parse(String(print.mock.lastCall))
  } finally {
    print.mockRestore()
    note.mockRestore()
  }
}

test('a comparison of titlers is summed up, and the last of two options holds', async () => {
  // Blanks are trimmed and the empty piece after the last comma is dropped, so the message names
  // cloud alone.
  await expect(runTitleBenchmarkCommand(['--providers', 'local, cloud,'])).rejects.toThrow(
    'Unknown provider(s): cloud. Valid: local',
  )
  const named = { encryptedTitle: `${TITLE}, again`, durationSeconds: 12 }
  await makeMemoLibrary(['one', 'two'], undefined, [named, named])
  // The limit of 6 from --quick comes later than the 1 and replaces it, so both recordings count.
  expect(await summary('--semantic 1 --quick --strategies none')).toMatchObject({ semanticCount: 2 })

  // The --generic at the end has no value and is passed over. The 1 comes after --quick this time
  // and holds.
  const { ranAt, recommendation, ...facts } = await summary(
    '--else --quick --semantic 1 --strategies contiguous_15 --providers local --generic',
  )
  expect(ranAt).toMatch(/^\d{4}-.*Z$/)
  expect(recommendation.defaultStrategyId).toBe('contiguous_15')
  const figures = { meanLatencyMs: expect.any(Number), totalCostUsd: 0, failures: 0, n: 1 }
  expect(facts).toEqual({
    cohortSize: 1,
    semanticCount: 1,
    genericCount: 0,
    baselineProvider: 'local',
    speechKinds: { speech: 1 },
    providers: [
      {
        ...{ provider: 'local-refrain', models: [], titledFromFlaggedTranscript: 0, ...figures },
        ...{ meanSimilarity: 0, tokenHitRate: 0 },
      },
      {
        ...{ provider: 'local', models: ['qwen3-4b-q4_k_m'], titledFromFlaggedTranscript: 0, ...figures },
        ...{ meanSimilarity: 0.667, tokenHitRate: 1 },
      },
    ],
    strategies: expect.arrayContaining([
      {
        ...{ id: 'contiguous_15', label: '15s from 15%', meanTranscriptChars: 27, ...figures },
        ...{ meanSimilarity: 0.667, tokenHitRate: 1 },
      },
    ]),
  })
  // Six strategies are reported although one was asked for, hence the loose match on the list
  // above.
  expect(facts.strategies).toHaveLength(6)
})
