import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import type { SoundKind } from '../../scripts/sample-library/dozen.ts'
import { makeSampleLibrary } from '../../scripts/sample-library/sampleLibrary.ts'
import { aggregateContentStyle } from '../../src/analysis/contentStyle.ts'
import { makeTempFolder, removeFolder } from '../../src/filesystem/tempFolder.ts'
import { ffmpegBin } from '../../src/runtime/binaries.ts'
import { errorTail, runChild } from '../../src/runtime/runChild.ts'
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

async function speakInAllVoices(): Promise<{ kind: SoundKind; path: string }[]> {
  return Promise.all(
    VOICES.map(async (voice, index) => {
      const path = join(home, `${voice}.wav`)
      const [speed, pitch] = [110 + 12 * index, 80 - 8 * index]
      await run('espeak-ng', ['-v', voice, '-s', `${speed}`, '-p', `${pitch}`, '-w', path, WORDS])
      return { kind: 'spoken', path }
    }),
  )
}

const STYLES: Record<SoundKind, string> = {
  spoken: 'Spoken',
  hummed: 'Sung',
  plucked: 'Guitar',
  silent: 'Unknown',
  noise: 'Unknown',
}

/** Every sound is heard under two of the conditions, and every condition with a quarter of the sounds. */
const ONE_IN = 4

it('knows voices, hums and guitars under any condition', { timeout: 180_000 }, async () => {
  const library = await makeSampleLibrary({ folder: join(home, 'library'), seed: 40 })
  const sounds = [
    ...library.flatMap(({ kind, path }) => (path ? [{ kind, path }] : [])),
    ...(await speakInAllVoices()),
  ]
  const wav = join(home, 'heard.wav')
  const format = ['-ac', '1', '-ar', '16000', '-c:a', 'pcm_s16le', '-t', '12', '-y', wav]
  const table: Record<string, Record<string, number>> = {}
  const misheard: string[] = []
  let heard = 0
  for (const [turn, [condition, filter]] of Object.entries(CONDITIONS).entries()) {
    for (const { kind, path } of sounds.filter((_, index) => (index + turn) % ONE_IN === 0)) {
      await run(ffmpegBin(), ['-v', 'error', '-i', path, '-af', filter, ...format])
      const { contentStyle } = aggregateContentStyle(hearFrames(readWav(wav)))
      const row = table[kind] ?? {}
      table[kind] = { ...row, [contentStyle]: (row[contentStyle] ?? 0) + 1 }
      if (contentStyle !== STYLES[kind]) misheard.push(`${kind} ${condition}: ${contentStyle} (${path})`)
      heard++
    }
  }
  // Seen with `npx vitest run tools/soundclassify --silent=false`.
  console.table(table)
  expect(misheard.length, misheard.join('\n')).toBeLessThanOrEqual(0.05 * heard)
})
