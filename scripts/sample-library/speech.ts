/*
 * Turns lines of text into one long sound and the times at which its words are said. One espeak-ng
 * process speaks each line, the samples are laid end to end with a random pause after each, and
 * the times are reckoned from where the line begins. Voice, speed and pitch are drawn once per
 * call, so the lines share a speaker.
 */
import { errorTail, runChild } from '../../src/runtime/runChild.ts'
import { between, pick, type Random } from './random.ts'
import { SAMPLE_RATE, samplesIn } from './sounds.ts'

export interface SpokenWord {
  text: string
  start: number
  end: number
}

export interface Speech {
  sound: Float32Array
  words: SpokenWord[]
}

async function speakLine(line: string, voice: readonly string[]) {
  const { code, stdout, stderr } = await runChild('espeak-ng', [...voice, '--stdout', '--', line])
  const data = stdout.indexOf('data')
  if (code !== 0 || data < 0) throw new Error(`espeak-ng could not speak: ${errorTail(stderr)}`)
  // The chunk's name and its size take four bytes each: with `data` at byte 36, the samples begin
  // at 44.
  const samples = stdout.subarray(data + 8)
  return Float32Array.from(
    { length: Math.floor(samples.length / 2) },
    (_, index) => samples.readInt16LE(index * 2) / 32_768,
  )
}

/** espeak-ng doesn't tell when it says a word, so the words share their line's time by their length. */
function timeWords(line: string, start: number, sound: Float32Array): SpokenWord[] {
  const isLoud = (value: number) => Math.abs(value) > 0.02
  // Where nothing is loud, findLastIndex gives -1, so this is 0 and the words all get their line's
  // start.
  const voicedEnd = sound.findLastIndex(isLoud) + 1
  const letterSeconds = voicedEnd / SAMPLE_RATE / line.length
  // In "Hi there" with 0.8 voiced seconds a letter takes 0.1, so "there" runs from 0.3 to 0.8.
  return [...line.matchAll(/\S+/g)].map(({ 0: text, index }) => ({
    text,
    start: start + index * letterSeconds,
    end: start + (index + text.length) * letterSeconds,
  }))
}

/** Reads the lines out with a breath after each. */
export async function speak(lines: readonly string[], random: Random): Promise<Speech> {
  const voice = ['-v', pick(random, ['en-us', 'en-us+f3', 'en-gb', 'en-gb+f2'])]
  voice.push('-s', between(random, 130, 160).toFixed(0), '-p', between(random, 35, 60).toFixed(0))
  const spoken = await Promise.all(lines.map((line) => speakLine(line, voice)))
  const pauses = lines.map(() => samplesIn(between(random, 0.3, 0.9)))
  const length = spoken.reduce((sum, line, index) => sum + line.length + (pauses[index] ?? 0), 0)
  const sound = new Float32Array(length)
  const words: SpokenWord[] = []
  let at = 0
  spoken.forEach((line, index) => {
    sound.set(line, at)
    words.push(...timeWords(lines[index] ?? '', at / SAMPLE_RATE, line))
    at += line.length + (pauses[index] ?? 0)
  })
  return { sound, words }
}
