/*
 * Takes a short tone through `prepareVocalTrack` with a scripted separator, and checks the two
 * helpers that decide on a separation and put its stems into words. The separations are made in
 * the same folder as the song, so what they leave behind is told by its `kpl-stems-` prefix.
 */
import { existsSync, readdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { useSeparator } from '../../test/separator.ts'
import { stopClock } from '../../test/stoppedClock.ts'
import { probeFileFacts } from '../audio/fileFacts.ts'
import { runFfmpeg } from '../audio/runFfmpeg.ts'
import { listStemAnalysis } from '../database/stemAnalysis.ts'
import { withIndex } from '../database/withIndex.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { describeStems, type StemIdentification } from './identify.ts'
import { prepareVocalTrack, shouldSeparateVocals } from './vocalTrack.ts'

const folder = makeTempFolder('pellucrane-vocals-')
const audioPath = join(folder, 'song.wav')
const song = { audioPath, sourceId: 'song' }

beforeAll(async () => {
  await runFfmpeg(['-f', 'lavfi', '-i', 'sine=440:d=6', audioPath])
  vi.stubEnv('TMPDIR', folder)
})
afterAll(() => {
  vi.unstubAllEnvs()
  removeFolder(folder)
})

// A background voice counts only for the styles that may hide one: `Sung` is refused in spite of
// it, and `Mixed` needs none.
test.each([
  [{ contentStyle: 'Mixed' }, true, 'Mixed'],
  [{ contentStyle: 'Guitar', backgroundVoice: true }, true, 'Guitar'],
  [{ contentStyle: 'Guitar' }, false, 'Guitar with no background voice'],
  [{ contentStyle: 'Sung', backgroundVoice: true }, false, 'contentStyle Sung'],
  [{}, false, 'contentStyle unknown'],
])('whether the voice of %j is worth separating', (heard, eligible, reason) => {
  expect(shouldSeparateVocals(heard)).toEqual({ eligible, reason })
})

test('stems are told by their strongest sound, each sound once', () => {
  const holding = (...labels: string[]) =>
    ({ components: labels.map((label) => ({ label, confidence: 0.5 })) }) as StemIdentification
  // Each stem gives its first label: `Guitar`, nothing, `Guitar` again and `Drums`. `Music` comes
  // second in its stem and is left out.
  expect(describeStems([holding('Guitar', 'Music'), holding(), holding('Guitar'), holding('Drums')])).toBe(
    'Guitar + Drums',
  )
  expect(describeStems([holding()])).toBe('')
})

test('a voice is handed to the speech models, and what the stems hold is kept', async () => {
  stopClock()
  useSeparator()
  const track = await prepareVocalTrack(song)
  expect(track?.identifications.map(({ stem }) => stem)).toEqual(['drums', 'bass', 'other', 'vocals'])
  // The saved rows come back sorted by stem name, not in the separator's order as above.
  expect(withIndex((index) => listStemAnalysis(index, 'song'))).toMatchObject([
    { stem: 'bass', separatorModel: 'htdemucs-4s' },
    { stem: 'drums' },
    { stem: 'other' },
    { stem: 'vocals' },
  ])
  const vocals = track?.vocalsPath ?? ''
  expect(vocals).toMatch(/target_3_vocals-16k\.wav$/)
  expect((await probeFileFacts(vocals)).durationSeconds).toBeCloseTo(6, 1)
  track?.cleanup()
  // The 16k file lies beside the stem it was made from, so cleaning up the separation takes it
  // along.
  expect(existsSync(dirname(vocals))).toBe(false)
})

test('without a voice of its own a recording is heard as it is, but who stops the run is obeyed', async () => {
  // No separator is set up yet at this point, which is the first way to get null. The second is
  // one that fails.
  expect(await prepareVocalTrack(song)).toBeNull()
  useSeparator('exit 1')
  expect(await prepareVocalTrack(song)).toBeNull()
  // The separator has to be in place here, too: its absence is checked before the signal and would
  // be the error that is thrown.
  await expect(prepareVocalTrack({ ...song, signal: AbortSignal.abort() })).rejects.toThrow(/aborted/)
  expect(readdirSync(folder).filter((name) => name.startsWith('kpl-stems-'))).toEqual([])
})
