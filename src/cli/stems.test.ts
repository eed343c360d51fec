import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { makeMemoLibrary } from '../../test/memoLibrary.ts'
import { startMirror } from '../../test/mirror.ts'
import { useSeparator } from '../../test/separator.ts'
import { takeModelsFrom } from '../../test/takeModelsFrom.ts'
import { runFfmpeg } from '../audio/runFfmpeg.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { separatorModelPath } from '../runtime/separatorModel.ts'
import { SYNCED_STORE_RECORDINGS_DIR } from '../voice-memos/syncedStore.ts'
import { runStemsSeparateCommand } from './stems.ts'

// The exit status belongs to the whole process, so one left over would make the test run itself
// look failed.
afterEach(() => {
  vi.restoreAllMocks()
  process.exitCode = undefined
})

/** What the command prints, and its exit status. */
async function separate(...args: string[]) {
  const printed: string[] = []
  const note = (text: unknown) => printed.push(String(text))
  vi.spyOn(console, 'log').mockImplementation(note)
  vi.spyOn(console, 'error').mockImplementation(note)
  // `note` returns the new length of the list, so the comparison gives the `true` that `write` is
  // expected to return.
  const write = vi.spyOn(process.stdout, 'write').mockImplementation((text) => note(text) > 0)
  await runStemsSeparateCommand(args)
  write.mockRestore()
  const { exitCode = 0 } = process
  // Cleared after it is read, so that the next call in the same test starts without the status of
  // this one.
  process.exitCode = undefined
  return { exitCode, printed: printed.filter((text) => !text.startsWith('{')) }
}

test('a recording is taken apart, after the weights have come, and each stem is told of', async () => {
  await makeMemoLibrary(['memo-1'])
  useSeparator()
  rmSync(separatorModelPath())
  const weights = Buffer.alloc(1000, 'w')
  const { origin } = await startMirror(weights)
  takeModelsFrom(origin, weights.length)

  // The unknown option is passed over, and the bare word is taken as the beginning of an id, which
  // finds `memo-1`.
  const { exitCode, printed } = await separate('--download-model', '--else', 'memo')
  expect(exitCode).toBe(0)
  const heard = (stem: string) => expect.stringMatching(`^  ${stem} +\\w+ +(\\w[\\w ]+ \\d+%(, )?)+$`)
  // Progress is left out here because the number of steps may vary; the check for 100% below
  // covers its end.
  expect(printed.filter((text) => !text.startsWith('\r'))).toEqual([
    'Downloading separator weights…',
    '\n',
    `New Recording — ${join(SYNCED_STORE_RECORDINGS_DIR, 'memo-1.m4a')}`,
    'Separating 45s from 0s…',
    expect.stringMatching(/^Done in \d+\.\ds$/),
    ...['drums', 'bass', 'other', 'vocals'].map(heard),
    expect.stringMatching(/^\nContents: \w/),
  ])
  expect(printed).toContain('\r  100%   ')
  expect(await separate('--id', 'else')).toEqual({
    exitCode: 1,
    printed: ['No audio found for recording "else"'],
  })
})

test('the voice of a file is kept where the user wants it', () =>
  withTempFolder('pellucrane-test-', async (folder) => {
    // The separator is checked before the library, so its absence is what gets told first. Once it
    // is there, the same call gets as far as the missing library.
    expect(await separate('take')).toMatchObject({
      exitCode: 1,
      printed: [expect.stringMatching(/^Separator binary not found at /)],
    })
    useSeparator()
    expect(await separate('take')).toEqual({ exitCode: 1, printed: ['No Voice Memos source found.'] })
    const file = join(folder, 'take.m4a')
    // The sound lasts 34 seconds, less than the default window of 45. The command still names the
    // window as it was asked for.
    await runFfmpeg(['-f', 'lavfi', '-i', 'sine=d=34', '-c:a', 'aac', file])
    const out = join(folder, 'new', 'stems')
    const keep = async () => {
      const { exitCode, printed } = await separate(
        ...['--file', file, '--no-identify', '--start', '1', '--out', out],
      )
      expect(exitCode).toBe(0)
      return printed
    }
    // With `--no-identify` there is no line for each stem and no summary. The folder `new/stems`
    // doesn't exist beforehand, so the command has to make it.
    expect(await keep()).toEqual([
      'Separating 45s from 1s…',
      expect.stringMatching(/^Done in /),
      `Wrote ${join(out, 'take-vocals.wav')}`,
    ])
    expect(readdirSync(out)).toEqual(['take-vocals.wav'])

    // It may be what somebody sang.
    writeFileSync(join(out, 'take-vocals.wav'), 'sung')
    // The name is taken, so the new stem gets a number and the older file keeps its content.
    expect((await keep()).at(-1)).toBe(`Wrote ${join(out, 'take-vocals 2.wav')}`)
    expect(readFileSync(join(out, 'take-vocals.wav'), 'utf8')).toBe('sung')
  }))
