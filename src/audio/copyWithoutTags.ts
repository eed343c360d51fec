import { randomUUID } from 'node:crypto'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { AAC_ENCODE } from './encodeAac.ts'
import { hidesSoundBefore, isPiecedTogether, isWholeMp4 } from './mp4Codec.ts'
import { quietFfmpeg } from './runFfmpeg.ts'

/** The first sound track: no names, dates, places or words, and no chapters, covers or other tracks. */
const SOUND_ALONE = '-map 0:a:0 -map_metadata -1 -map_chapters -1 -fflags +bitexact'.split(' ')

/** How long the tag at the start of a file is; 0 where there is none. */
function firstTag(file: Buffer) {
  if (file.toString('latin1', 0, 3) !== 'ID3' || file.length < 10) return 0
  // Seven bits a byte, so that no size looks like the start of sound.
  const size = file.subarray(6, 10).reduce((sum, byte) => sum * 128 + byte, 0)
  const hasFooter = ((file[5] ?? 0) & 0x10) !== 0
  return 10 + size + (hasFooter ? 10 : 0)
}

/**
 * The same for the end, where there may be one of three kinds, or all of them. Where a tag has a mark at its start, that's
 * looked for: a wrong length would take sound away.
 */
function lastTag(file: Buffer) {
  const fromEnd = (start: number, end?: number) => file.subarray(start, end).toString('latin1')
  const fromMark = (mark: string, last?: number) => file.length - file.lastIndexOf(mark, last)
  if (fromEnd(-128, -125) === 'TAG') return 128
  if (fromEnd(-9) === 'LYRICS200') return fromMark('LYRICSBEGIN')
  if (fromEnd(-32, -24) !== 'APETAGEX') return 0
  const hasHeader = file.readUInt32LE(file.length - 12) >= 2 ** 31
  return hasHeader ? fromMark('APETAGEX', -33) : file.readUInt32LE(file.length - 20)
}

/** Of an MP3, which no .m4a holds, the tags stand around the sound. A copy by ffmpeg could lose the first samples. */
function withoutOuterTags(file: Buffer) {
  let sound = file
  const isTag = (size: number) => size > 0 && size < sound.length
  for (let size = firstTag(sound); isTag(size); size = firstTag(sound)) sound = sound.subarray(size)
  for (let size = lastTag(sound); isTag(size); size = lastTag(sound)) sound = sound.subarray(0, -size)
  return sound
}

/**
 * Copies a sound file into the folder, so that it tells nothing but its sound, which stays as it is; only one that was cut
 * without its sound being taken out is encoded anew. Answers the copy's path. What ffmpeg can't read stays whole.
 */
export async function copyWithoutTags(audioPath: string, folder: string) {
  const copy = join(folder, randomUUID())
  const write = (codec: readonly string[]) =>
    quietFfmpeg(['-i', audioPath, ...SOUND_ALONE, ...codec, '-f', 'ipod', '-y', copy])
  let { code } = await write(isPiecedTogether(audioPath) ? AAC_ENCODE : ['-c', 'copy'])
  // Players pass over what was cut off at the start, but whoever has the file could hear the last second of it.
  if (code === 0 && hidesSoundBefore(copy)) code = (await write(AAC_ENCODE)).code
  if (code !== 0 || !isWholeMp4(copy)) await writeFile(copy, withoutOuterTags(await readFile(audioPath)))
  return copy
}
