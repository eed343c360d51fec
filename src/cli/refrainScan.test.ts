/*
 * Runs the scan inside the test process and compares what it prints. It starts with an empty index
 * and then adds two lyrics and one piece of speech, so each later call shows how the options
 * choose among the same three transcripts.
 */
import { expect, test, vi } from 'vitest'
import { updateUserTitle } from '../database/titleSuggestions.ts'
import { updateUserTranscript } from '../database/userTranscripts.ts'
import { withIndex } from '../database/withIndex.ts'
import type { SpeechKind } from '../shared/transcript.ts'
import { runRefrainScanCommand } from './refrainScan.ts'

/**
 * The line that comes three times is the refrain from which the scan makes its local title.
 */
const SONG = `Take me down to the river
The lights are low tonight
Take me down to the river
And nobody is in sight
Take me down to the river`

async function scan(...args: string[]) {
  const print = vi.spyOn(console, 'log').mockImplementation(() => {})
  await runRefrainScanCommand(args)
  // Each call to `console.log` becomes one piece, joined by a line break. The breaks inside the
  // printed strings add to these, hence the two blank lines in the empty report.
  const printed = print.mock.calls.join('\n')
  print.mockRestore()
  return printed
}

test('the refrain scan tells which songs need no model for their name', async () => {
  expect(await scan()).toBe(`Refrain scan over speech_kind='lyrics': 0 transcript(s)


high=0 (0% would skip the network)  medium=0  low=0`)
  expect(JSON.parse(await scan('--json'))).toMatchObject({ scanned: 0, scope: 'lyrics', networkSkipRate: 0 })

  withIndex((index) => {
    const write = (sourceId: string, text: string, speechKindIfNew: SpeechKind) =>
      updateUserTranscript(
        index,
        sourceId,
        text.split('\n').map((line, at) => ({ t: 5 * at, text: line })),
        { speechKindIfNew },
      )
    write('song', SONG, 'lyrics')
    write('hum', 'Mm, that is all', 'lyrics')
    write('talk', 'Buy strings', 'speech')
    updateUserTitle(index, 'song', 'River')
  })
  // The speech is left out by default, so one song of two has a sure refrain: 1 / 2 gives 50%.
  expect((await scan('--unknown')).split('\n')).toEqual([
    "Refrain scan over speech_kind='lyrics': 2 transcript(s)",
    '',
    expect.stringMatching(
      /^SKIP NET {2}local="Take Me Down to the River" {2}saved="River" \(user\) {2}\[score=\d\.\d\d groups=3\]$/i,
    ),
    '  low     local="(none)"  saved="" (n/a)',
    '',
    'high=1 (50% would skip the network)  medium=0  low=1',
  ])
  const results = async (...args: string[]) => JSON.parse(await scan(...args, '--json')).scanned
  expect(await results('--kind', 'speech')).toBe(1)
  // `--all` outweighs the kind that is also given.
  expect(await results('--all', '--kind', 'speech')).toBe(3)
  // Here `--all` is taken as the value of `--kind`, and no transcript is of that kind.
  expect(await results('--kind', '--all')).toBe(0)
})
