/*
 * Holds the commands to their common manners: what they say without a library, with an empty one,
 * with arguments they don't know, with none at all, and when asked for help. The tables feed
 * command lines to the `cli` helper, and the whole result is compared, so text that lands in the
 * wrong stream fails a test as surely as wrong words. Some commands are strict about unknown
 * arguments and others lenient, and each group is pinned by its own table.
 */
import { expect, test } from 'vitest'
import { cli } from '../../test/cli.ts'
import { makeMemoLibrary } from '../../test/memoLibrary.ts'
import { useSeparator } from '../../test/separator.ts'
import { ANALYZER_VERSION } from '../analysis/analyzerVersion.ts'
import { SYNCED_STORE_RECORDINGS_DIR } from '../voice-memos/syncedStore.ts'

const SOURCE = `Source: Mac synced Voice Memos store (${SYNCED_STORE_RECORDINGS_DIR})`
/**
 * Some commands give this sentence alone and others add the advice below, so the two are kept
 * apart.
 */
const NO_SOURCE = 'No Voice Memos source found.'
const NO_ACCESS = `${NO_SOURCE} Enable iCloud Voice Memos sync, or grant Full Disk Access.`
const UNKNOWN_ID = 'No recording found matching id "x".'

/** What a command says goes to its standard error when it fails. */
const says = (code: number, ...lines: string[]) => {
  // Each line gets its own line break, as `console.log` and `console.error` would add. An empty
  // string among the lines therefore stands for a blank line.
  const text = lines.map((line) => `${line}\n`).join('')
  return { code, out: code === 0 ? text : '', err: code === 0 ? '' : text }
}

// The columns are the command line, the exit code in both situations, the one line said without a
// library, and the lines said in an empty one.
test.each([
  ['memos:list', 0, NO_ACCESS, [SOURCE, 'No Voice Memos recordings found.']],
  ['memo:inspect --id=x', 0, NO_ACCESS, [UNKNOWN_ID]],
  ['memo:play --id x', 0, NO_ACCESS, [UNKNOWN_ID]],
  [
    'analyze:run',
    0,
    NO_SOURCE,
    [
      SOURCE,
      `Analyzer: ${ANALYZER_VERSION}`,
      'Budget 0 B of 0 B (100% by size) → 0 file(s), 0 B selected',
      'Done. ok=0 failed=0 titled=0 titleFailed=0 bytes=0 B/0 B',
    ],
  ],
  ['stems:separate x', 1, NO_SOURCE, ['No audio found for recording "x"']],
  [
    'titles:writeback-test --latest-renamed',
    1,
    NO_ACCESS,
    ['No synced-store memo whose Pellucrane title differs from the Apple title.'],
  ],
])('%s without a library and in an empty one', async (line, code, withoutLibrary, inEmptyLibrary) => {
  // Splitting at spaces makes `--id=x` one argument and `--id x` two, so both ways of giving a
  // value are tried.
  const args = line.split(' ')
  // `stems:separate` checks for its tool before it looks for a library. Without this it would
  // complain about the tool instead.
  useSeparator()
  // This has to come before the empty library is made, as the same test then repeats the command
  // with one.
  expect(await cli(args)).toEqual(says(code, withoutLibrary))
  await makeMemoLibrary([])
  expect(await cli(args)).toEqual(says(code, ...inEmptyLibrary))
})

test.each(['memos:list', 'memo:inspect', 'memo:play', 'analyze:run', 'titles:writeback-test'])(
  '%s refuses what it does not know',
  async (command) => {
    // One is an unknown option and the other a bare word. Both are refused with an exception,
    // which the entry point logs as one JSON object on standard error with exit code 1.
    for (const unknown of ['--else', 'bare']) {
      const { code, out, err } = await cli([command, unknown])
      expect([code, out, JSON.parse(err)]).toMatchObject([1, '', { message: 'cli.uncaught_error' }])
      expect(JSON.parse(err).detail).toContain(unknown)
    }
  },
)

// These commands finish normally, with nothing on standard error, although `--else` means nothing
// to them.
test.each([
  ['title:refrain-scan', 0, /^Refrain scan over speech_kind='lyrics': 0 transcript\(s\)\n\n\nhigh=0 /],
  ['doctor', 0, /^Pellucrane — doctor report \(/],
  ['watch:status', 0, /^Label: com\.pellucrane\.watcher\n/],
])('%s passes over what it does not know', async (command, code, text) => {
  expect(await cli([command, '--else'])).toEqual({ code, out: expect.stringMatching(text), err: '' })
})

test('a command is told how it is used when it has nothing to work on', async () => {
  // The unknown option is skipped and doesn't count as the recording to separate, so no target is
  // left and the usage is shown.
  expect(await cli(['stems:separate', '--else'])).toEqual(
    says(
      1,
      'Usage: stems:separate (--id <sourceId> | --file <path>) [options]',
      '',
      '  --start <s>        Window start in seconds (default 0)',
      '  --seconds <s>      Window length in seconds (default 45)',
      '  --out <dir>        Copy the stems here instead of discarding them',
      '  --no-identify      Skip per-stem classification',
      '  --download-model   Download the separator weights first if missing',
    ),
  )
  for (const command of ['memo:inspect', 'memo:play']) {
    expect(await cli([command])).toEqual(says(1, `Usage: ${command} --id <source-id>`))
  }
  expect(await cli([])).toEqual(
    says(
      1,
      'Unknown command: (none)',
      'Available commands: doctor, memos:list, memo:inspect, memo:play, analyze:run, title:benchmark, ' +
        'title:refrain-scan, stems:separate, titles:writeback-test, sync:ingest, watch:run, watch:install, ' +
        'watch:uninstall, watch:status',
    ),
  )
})

// Help is answered before the command is started, so even `watch:uninstall` changes nothing. The
// list goes to standard error although the exit code is 0.
test('with --help a command only tells what there is', async () => {
  const told = { code: 0, out: '', err: expect.stringMatching(/^Available commands: .*\n$/) }
  expect(await cli(['watch:uninstall', '--help'])).toEqual(told)
  // `--help` counts wherever it stands among the arguments.
  expect(await cli(['title:benchmark', '--quick', '--help'])).toEqual(told)
  expect(await cli(['memos:list', '--help'])).toEqual(told)
})
