/*
 * Checks that the classifier names the right style for sounds made on the spot. The first test
 * writes spoken, plucked, hummed and street sounds into a shared temporary folder, sends them
 * through an ffmpeg filter into the form that readWav accepts, and tallies the style that
 * aggregateContentStyle draws from the frames. It needs espeak-ng and ffmpeg on the machine. The
 * second test computes its samples and hands them straight to hearFrames, without any file.
 */
import { appendFileSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { type Random, seededRandom } from '../../scripts/sample-library/random.ts'
import { SONGS, type Song } from '../../scripts/sample-library/songs.ts'
import { hum, pluck, SAMPLE_RATE, street } from '../../scripts/sample-library/sounds.ts'
import { aggregateContentStyle } from '../../src/analysis/judgeContentStyle.ts'
import { wavHeader } from '../../src/audio/floatWav.ts'
import { makeTempFolder, removeFolder } from '../../src/filesystem/tempFolder.ts'
import { ffmpegBin } from '../../src/runtime/binaries.ts'
import { errorTail, runChild } from '../../src/runtime/runChild.ts'
import type { ContentStyle } from '../../src/shared/contentStyles.ts'
import { hearFrames } from './frames.ts'
import { readWav } from './wav.ts'

const home = makeTempFolder('soundclassify-')
afterAll(() => removeFolder(home))

const run = async (command: string, args: string[]) => {
  const { code, stderr } = await runChild(command, args)
  if (code !== 0) throw new Error(`${command}: ${errorTail(stderr)}`)
}

/** What a recording may have gone through, as ffmpeg's filters. */
const CONDITIONS = {
  'as it is': 'anull',
  'far away': 'volume=-25dB',
  'in a hissing room': 'aeval=val(0)+0.06*(random(0)-0.5)',
  'in a hall': 'aecho=0.8:0.7:23|41|67|97:0.35|0.28|0.2|0.14',
  'four seconds of it': 'atrim=2:6',
  'a third higher': 'aresample=48000,asetrate=60000,atempo=0.8',
  'a third lower': 'aresample=48000,asetrate=38400,atempo=1.25',
  'on the phone': 'highpass=f=300,lowpass=f=3400',
}

/** None of them speaks in the sample library. */
const VOICES = ['en-us+m4', 'en-gb+f5', 'de+f2', 'it', 'sv+m3', 'fr-fr+f4', 'en-gb-scotland', 'es+m1']
const WORDS =
  'Wait, I have the second verse now. It begins on the stairs, before she has even taken off her coat, and ends in June.'

interface Sound {
  style: ContentStyle
  path: string
}

const speakInAllVoices = (): Promise<Sound[]> =>
  Promise.all(
    VOICES.map(async (voice, index) => {
      const path = join(home, `${voice}.wav`)
      // Speed and pitch differ along with the voice: the first gets 110 and 80, the eighth 194 and
      // 24.
      const [speed, pitch] = [110 + 12 * index, 80 - 8 * index]
      await run('espeak-ng', ['-v', voice, '-s', `${speed}`, '-p', `${pitch}`, '-w', path, WORDS])
      return { style: 'Spoken', path }
    }),
  )

function play(style: ContentStyle, make: (song: Song, random: Random) => Float32Array) {
  return SONGS.slice(0, 4).map((song, index): Sound => {
    // These are the raw bytes of the floats, so the length given to the header counts bytes, not
    // samples. It relies on the array filling its whole buffer; a view of a larger one would bring
    // foreign samples along.
    const sound = new Uint8Array(make(song, seededRandom(40, index)).buffer)
    const path = join(home, `${style}-${index}.wav`)
    writeFileSync(path, wavHeader({ sampleRate: SAMPLE_RATE, channels: 1 }, sound.length))
    appendFileSync(path, sound)
    return { style, path }
  })
}

/** Each sound is heard under one of the conditions; with 1 under all of them, which takes half a minute. */
const ONE_IN = Number(process.env.PELLUCRANE_HEAR_ONE_IN ?? 8)

it('knows voices, hums and guitars under any condition', async () => {
  const sounds = [
    ...(await speakInAllVoices()),
    ...play('Guitar', (song, random) => pluck(song, 1, random)),
    ...play('Sung', (song, random) => hum(song, 2, random)),
    ...play('Unknown', (_, random) => street(10, random)),
  ]
  const format = ['-ac', '1', '-ar', '16000', '-c:a', 'pcm_s16le', '-t', '12', '-y']
  const table: Record<string, Record<string, number>> = {}
  const misheard: string[] = []
  let heard = 0
  for (const [turn, [condition, filter]] of Object.entries(CONDITIONS).entries()) {
    const hear = async ({ style, path }: Sound, index: number) => {
      // The index counts within one condition's batch, so the next condition writes over the same
      // names. That works only because each batch is awaited before the next begins.
      const wav = join(home, `heard-${index}.wav`)
      await run(ffmpegBin(), ['-v', 'error', '-i', path, '-af', filter, ...format, wav])
      const { contentStyle } = aggregateContentStyle(hearFrames(readWav(wav)))
      // Nothing is awaited between reading the row and writing it back, so calls running side by
      // side lose no count.
      const row = table[style] ?? {}
      table[style] = { ...row, [`heard as ${contentStyle}`]: (row[`heard as ${contentStyle}`] ?? 0) + 1 }
      if (contentStyle !== style) misheard.push(`${basename(path)} ${condition}: ${contentStyle}`)
      heard++
    }
    // The turn shifts the choice, so with 8 each sound meets exactly one of the eight conditions:
    // turn 0 takes sounds 0, 8 and 16, turn 1 takes 7 and 15.
    await Promise.all(sounds.filter((_, index) => (index + turn) % ONE_IN === 0).map(hear))
  }
  // Seen with `npx vitest run tools/soundclassify --silent=false`.
  console.table(table)
  // With 20 sounds heard once the limit is 1, so not one may be misheard; with all 160 pairings up
  // to 7 may.
  expect(misheard.length, misheard.join('\n')).toBeLessThan(0.05 * heard)
})

it('tells a beat and a held chord from each other, and both from a song', () => {
  const random = seededRandom(1, 1)
  const play = (at: (seconds: number) => number) =>
    aggregateContentStyle(
      hearFrames(Float32Array.from({ length: 160_000 }, (_, index) => at(index / 16_000))),
    )
  const wave = (hertz: number, seconds: number) => 0.1 * Math.sin(2 * Math.PI * hertz * seconds)
  // The beat is a burst of noise every half second, which has faded by a factor of e^10 when the
  // next one starts. The chord is three tones that never fade, so it can't pass for a plucked
  // string. Arrays must match in length too, so each may have just the one component.
  const heard = {
    beat: play((seconds) => (random() - 0.5) * Math.exp(-20 * (seconds % 0.5))),
    chord: play((seconds) => wave(220, seconds) + wave(277, seconds) + wave(330, seconds)),
  }
  expect(heard).toMatchObject({
    beat: { contentStyle: 'Instrumental', evidence: { components: [{ id: 'drums' }] } },
    chord: { contentStyle: 'Instrumental', evidence: { components: [{ id: 'music' }] } },
  })
})
