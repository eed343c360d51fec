import { readFileSync, writeFileSync } from 'node:fs'
import { ffmpegBin } from '../../src/runtime/binaries.ts'
import { errorTail, runChild } from '../../src/runtime/runChild.ts'
import type { Random } from './random.ts'
import { SAMPLE_RATE, samplesIn } from './sounds.ts'
import type { SpokenWord } from './speech.ts'

const ROOM_TONE = 0.0008

/** What a phone records: the sound at its peak level in a quiet room, with some of that quiet before and after. */
export function recordInRoom(sound: Float32Array, peak: number, quietSeconds: number, random: Random) {
  const before = samplesIn(quietSeconds)
  const loudest = sound.reduce((most, value) => Math.max(most, Math.abs(value)), 0)
  const gain = loudest === 0 ? 0 : peak / loudest
  const pcm = new Int16Array(before + sound.length + before)
  for (let index = 0; index < pcm.length; index++) {
    const value = (sound[index - before] ?? 0) * gain + (random() * 2 - 1) * ROOM_TONE
    pcm[index] = Math.round(value * 32_767)
  }
  return pcm
}

export type MemoFormat = 'm4a' | 'qta'

export async function writeMemoFile(path: string, pcm: Int16Array, format: MemoFormat) {
  const input = `-f s16le -ar ${SAMPLE_RATE} -ac 1 -i pipe:0`
  // No dates and no encoder names, so that the same sound gives the same file.
  const output = '-ar 48000 -c:a aac -aac_coder fast -b:a 64k -fflags +bitexact -flags:a +bitexact'
  const container = format === 'qta' ? 'mov' : 'ipod'
  const { code, stderr } = await runChild(
    ffmpegBin(),
    [...`-hide_banner -loglevel error ${input} ${output} -f ${container} -y`.split(' '), path],
    { input: new Uint8Array(pcm.buffer) },
  )
  if (code !== 0) throw new Error(`ffmpeg could not write ${path}: ${errorTail(stderr)}`)
}

/** Both ways in which Voice Memos writes the words: with their times in line, or in a table beside them. */
export type TranscriptForm = 'inline' | 'table'

function transcriptJson(words: readonly SpokenWord[], offsetSeconds: number, form: TranscriptForm) {
  const texts = words.map(({ text }, index) => (index === 0 ? text : ` ${text}`))
  const times = words.map(({ start, end }) => ({ timeRange: [offsetSeconds + start, offsetSeconds + end] }))
  return JSON.stringify({
    locale: { identifier: 'en_US' },
    attributedString:
      form === 'inline'
        ? texts.flatMap((text, index) => [text, times[index]])
        : { runs: texts.flatMap((text, index) => [text, index]), attributeTable: times },
  })
}

function box(type: string, content: Uint8Array) {
  const header = Buffer.alloc(8)
  header.writeUInt32BE(8 + content.length)
  header.write(type, 4, 'latin1')
  return Buffer.concat([header, content])
}

/** Puts the transcript into the movie header, which ffmpeg writes last, so no offset in the file moves. */
export function embedTranscript(
  path: string,
  words: readonly SpokenWord[],
  offsetSeconds: number,
  form: TranscriptForm,
) {
  const file = readFileSync(path)
  const header = file.lastIndexOf('moov') - 4
  if (header < 0 || header + file.readUInt32BE(header) !== file.length) {
    throw new Error(`${path} doesn't end with its movie header`)
  }
  const transcript = box('udta', box('tsrp', Buffer.from(transcriptJson(words, offsetSeconds, form))))
  file.writeUInt32BE(file.length - header + transcript.length, header)
  writeFileSync(path, Buffer.concat([file, transcript]))
}
