/*
 * Runs the analyze command on a small library and compares the lines it prints. The calls in the
 * test build on each other: a recording processed by one is no longer queued by the next.
 */
import { expect, test, vi } from 'vitest'
import { makeMemoLibrary } from '../../test/memoLibrary.ts'
import { setRecordingState } from '../database/recordingState.ts'
import { withIndex } from '../database/withIndex.ts'
import { runAnalyzeCommand } from './analyze.ts'

/** What the command prints after the lines that tell the source and the analyser. */
async function printed(...args: string[]) {
  // The log is caught rather than shown, and lines that start with a brace are dropped before
  // comparing.
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  try {
    await runAnalyzeCommand(args)
    const lines = log.mock.calls.map(([line]) => String(line)).filter((line) => !line.startsWith('{'))
    // The splice takes the two opening lines out while they're checked, so only the rest is
    // returned.
    expect(lines.splice(0, 2)).toEqual([
      expect.stringMatching(/^Source: Mac synced Voice Memos store \(/),
      expect.stringMatching(/^Analyzer: \S+$/),
    ])
    return lines
  } finally {
    log.mockRestore()
  }
}

test('a share of the library is processed by its size, or so many recordings of it', async () => {
  await makeMemoLibrary(['deleted', 'memo-1', 'memo-2', 'memo-3'])
  withIndex((index) => setRecordingState(index, 'deleted', 'deleted'))
  expect(await printed('--limit', '0')).toEqual([
    'Queued 0 recording(s) (concurrency 2)',
    'Nothing to analyze.',
  ])
  expect(await printed('--id', 'else')).toEqual(['No recording matched --id else'])
  // An id without its option is a positional argument, which parseArgs refuses.
  await expect(runAnalyzeCommand(['memo-1'])).rejects.toThrow()
  await expect(runAnalyzeCommand(['--id='])).rejects.toThrow('--id needs the id of a recording')

  const size = String.raw`\d+\.\d KB`
  // This processes memo-1, which is why only memo-2 and memo-3 are queued below.
  expect(await printed('--percent', '10')).toEqual([
    expect.stringMatching(`^Budget ${size} of ${size} \\(10% by size\\) → 1 file\\(s\\), ${size} selected$`),
    expect.stringMatching(/^✓ 1\/1 memo-1 {2}\w+ +\d+%$/),
    expect.stringMatching(`^Done\\. ok=1 failed=0 titled=1 titleFailed=0 bytes=${size}/${size}$`),
  ])
  // A percentage that isn't a number means all recordings, and a concurrency of -3 is raised to 1.
  expect(await printed('--percent', 'all', '--concurrency=-3')).toEqual([
    'Queued 2 recording(s) (concurrency 1)',
    expect.stringMatching(/^✓ 1\/2 memo-2 /),
    expect.stringMatching(/^✓ 2\/2 memo-3 /),
    'Done. ok=2 failed=0 titled=2 titleFailed=0',
  ])
})
