import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { embedTranscript } from '../../scripts/sample-library/memoFile.ts'
import { pieceTogether } from '../../test/pieceTogether.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { ffmpegBin } from '../runtime/binaries.ts'
import { runChild } from '../runtime/runChild.ts'
import { copyWithoutTags } from './copyWithoutTags.ts'
import { parseFileFacts } from './fileFacts.ts'
import { runFfmpeg } from './runFfmpeg.ts'

const folder = makeTempFolder('pellucrane-tags-')
afterAll(() => removeFolder(folder))
const inFolder = (name: string) => join(folder, name)

/** Everything that tells of the recording has this word in it. */
const TOLD = 'Harbour'
const CHAPTERS = `;FFMETADATA1
title=${TOLD} Street 12
date=2026-10-19
comment=${TOLD} in the rain
location=+54.1234-003.2345/${TOLD}/
creation_time=2026-10-19T08:05:09Z
[CHAPTER]
TIMEBASE=1/1000
START=0
END=1500
title=${TOLD}, first verse
`

async function record(name: string, codec: string, ...more: string[]) {
  const [path, told] = [inFolder(name), inFolder('told.txt')]
  writeFileSync(told, CHAPTERS)
  const inputs = [
    '-f',
    'lavfi',
    '-i',
    'aevalsrc=0.5*sin(2*PI*(400+100*floor(t))*t):s=44100:d=3.1234',
    '-i',
    told,
  ]
  const tags = ['-map_metadata', '1', '-metadata:s:a:0', `title=${TOLD}`]
  await runFfmpeg([...inputs, '-map', '0:a', ...tags, '-c:a', codec, ...more, path])
  return path
}

/** As a phone's file may be: with words, a cover and lines that are shown while it plays. */
async function recordMemo() {
  const [lines, cover] = [inFolder('lines.srt'), inFolder('cover.jpg')]
  writeFileSync(lines, `1\n00:00:00,000 --> 00:00:02,000\n${TOLD} lights\n`)
  await runFfmpeg(['-f', 'lavfi', '-i', 'color=red:s=16x16', '-frames:v', '1', cover])
  const sound = await record('sound.m4a', 'aac')
  const path = inFolder('memo.m4a')
  const inputs = [sound, lines, cover].flatMap((input) => ['-i', input])
  const tracks = ['-map', '0:a', '-map', '1', '-map', '2', '-c', 'copy', '-c:s', 'mov_text']
  await runFfmpeg([...inputs, ...tracks, '-disposition:v:0', 'attached_pic', '-f', 'mp4', path])
  embedTranscript(path, [{ text: TOLD, start: 0, end: 1 }], 0, 'inline')
  return path
}

/** Tags as older players put them at the end of an MP3, in the order in which they may follow each other. */
function addOldTags(path: string, tooLong = 0) {
  const item = Buffer.concat([Buffer.alloc(8), Buffer.from(`Title\0${TOLD}`)])
  item.writeUInt32LE(TOLD.length)
  const [header, footer] = [0xa0000000, 0x80000000].map((flags) => {
    const part = Buffer.alloc(32)
    part.write('APETAGEX')
    for (const [at, value] of [2000, item.length + 32 + tooLong, 1, flags].entries())
      part.writeUInt32LE(value, 8 + 4 * at)
    return part
  }) as [Buffer, Buffer]
  const lyrics = `LYRICSBEGINLYR00013${TOLD} lights`
  const last = Buffer.alloc(128)
  last.write(`TAG${TOLD}`)
  const size = String(lyrics.length + tooLong).padStart(6, '0')
  const tags = [header, item, footer, Buffer.from(`${lyrics}${size}LYRICS200`), last]
  writeFileSync(path, Buffer.concat([readFileSync(path), ...tags]))
  return path
}

/** Every sample, as a digest. */
async function hear(path: string) {
  const { stdout } = await runChild(ffmpegBin(), [
    '-loglevel',
    'quiet',
    '-i',
    path,
    '-map',
    '0:a:0',
    '-f',
    'md5',
    '-',
  ])
  return String(stdout)
}

test.each([
  ['a memo', recordMemo],
  ['a memo in Apple Lossless', () => record('lossless.m4a', 'alac')],
  ['plain AAC', () => record('plain.aac', 'aac', '-write_id3v2', '1')],
  ['an MP3', () => record('song.mp3', 'libmp3lame')],
  [
    'an MP3 of an older recorder',
    async () => addOldTags(await record('old.mp3', 'libmp3lame', '-write_xing', '0')),
  ],
  [
    'an MP3 with tags that say they’re longer',
    async () => addOldTags(await record('long.mp3', 'libmp3lame'), 5000),
  ],
])('nothing but the sound is left of %s, to the sample', async (_, make) => {
  const path = await make()
  expect(readFileSync(path).includes(TOLD)).toBe(true)
  const copy = await copyWithoutTags(path, folder)
  expect(readFileSync(copy).includes(TOLD)).toBe(false)
  expect(await hear(copy)).toBe(await hear(path))
  const { stderr } = await runChild(ffmpegBin(), ['-hide_banner', '-i', copy])
  expect(parseFileFacts(stderr)).toEqual({ durationSeconds: expect.closeTo(3.13, 1), createdAt: null })
  expect(stderr.match(/(Stream|Chapter) #/g)).toEqual(['Stream #'])
})

test('what was cut out of the middle of a recording isn’t heard again', async () => {
  const path = inFolder('pieced.m4a')
  await pieceTogether(await record('whole.m4a', 'aac'), path)
  const copy = await copyWithoutTags(path, folder)
  for (const heard of [path, copy]) {
    const samples = ['-f', 's16le', '-ac', '1', '-']
    const { stdout } = await runChild(ffmpegBin(), ['-loglevel', 'quiet', '-i', heard, ...samples])
    expect(stdout.length / 2 / 44_100).toBeCloseTo(2, 1)
  }
  expect(readFileSync(copy).includes(TOLD)).toBe(false)
})

test('what was cut off at the start of a recording isn’t in the copy, where players would only pass over it', async () => {
  const path = await record('begun-late.m4a', 'aac')
  const file = readFileSync(path)
  // Version, flags, the count of parts and the length of the only one come before its start.
  file.writeInt32BE(2 * 44_100, file.indexOf('elst') + 16)
  writeFileSync(path, file)
  const copy = await copyWithoutTags(path, folder)
  const samples = ['-f', 's16le', '-ac', '1', '-']
  const { stdout } = await runChild(ffmpegBin(), ['-ignore_editlist', '1', '-i', copy, ...samples])
  expect(stdout.length / 2 / 44_100).toBeCloseTo(1.15, 1)
})

test('what ffmpeg can’t read stays as it is', async () => {
  for (const text of ['no sound at all', 'TAG'.padEnd(128, '.')]) {
    const path = inFolder('text.m4a')
    writeFileSync(path, text)
    expect(readFileSync(await copyWithoutTags(path, folder), 'utf8')).toBe(text)
  }
})
