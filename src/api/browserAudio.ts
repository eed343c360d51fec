import { createHash, randomUUID } from 'node:crypto'
import { mkdir, rename, rm, stat, utimes } from 'node:fs/promises'
import { join, parse, resolve } from 'node:path'
import { AAC_ENCODE } from '../audio/encodeAac.ts'
import { isBrowserPlayableMp4, isWholeMp4 } from '../audio/mp4Codec.ts'
import { WORKBENCH_CACHE_DIR } from '../filesystem/paths.ts'
import { atMost } from '../runtime/atMost.ts'
import { ffmpegBin } from '../runtime/binaries.ts'
import { isMac } from '../runtime/hostPlatform.ts'
import { runChild } from '../runtime/runChild.ts'

/** What macOS's own converter, the better judge of Apple's formats, doesn't read. */
const FFMPEG_EXTENSIONS = ['.amr', '.ogg', '.opus', '.flac']

const MP4_TYPE = 'audio/mp4'

/** By the extension in small letters. */
export const SOUND_TYPES: Readonly<Record<string, string>> = {
  '.m4a': MP4_TYPE,
  '.mp4': MP4_TYPE,
  '.aac': MP4_TYPE,
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
}

/** The type of a file that the web view plays as it is; null for one that it can't play. */
function playableType(path: string, extension: string) {
  const isMp4 = ['.m4a', '.mp4'].includes(extension)
  return isMp4 && !isBrowserPlayableMp4(path) ? null : (SOUND_TYPES[extension] ?? null)
}

/** The recording's file where the web view plays it, else a copy that it does play, made once. */
export async function ensureBrowserAudio(audioPath: string) {
  const extension = parse(audioPath).ext.toLowerCase()
  const contentType = playableType(audioPath, extension)
  if (contentType) return { path: audioPath, contentType }

  const copy = copyPathFor(audioPath)
  if (!(await isFresh(copy, audioPath))) await convertOnce(audioPath, copy, extension)
  return { path: copy, contentType: MP4_TYPE }
}

/** File systems take names of 255 bytes, and the copy's is longer than the recording's. */
const COPY_STEM_BYTES = 200

/** Files of one name in different folders are different sounds. */
function copyPathFor(audioPath: string) {
  const source = resolve(audioPath)
  const key = createHash('sha256').update(source).digest('hex').slice(0, 16)
  const stem = Buffer.from(parse(source).name).subarray(0, COPY_STEM_BYTES).toString()
  return join(WORKBENCH_CACHE_DIR, `${stem}.${key}.browser.m4a`)
}

/** A copy bears the date of the recording that it was made of. */
async function isFresh(copy: string, audioPath: string) {
  try {
    const [made, source] = await Promise.all([stat(copy), stat(audioPath)])
    return made.size > 0 && made.mtime.getTime() === source.mtime.getTime()
  } catch {
    return false
  }
}

const whenFree = atMost(4)
const conversions = new Map<string, Promise<void>>()

/** A player asks for a file several times at once; all wait for the same copy. */
function convertOnce(audioPath: string, copy: string, extension: string) {
  const running = conversions.get(copy)
  if (running) return running
  const conversion = whenFree(() => convert(audioPath, copy, extension)).finally(() =>
    conversions.delete(copy),
  )
  conversions.set(copy, conversion)
  return conversion
}

/** The copy appears whole or not at all. */
async function convert(audioPath: string, copy: string, extension: string) {
  await mkdir(WORKBENCH_CACHE_DIR, { recursive: true })
  // Read first: a recording that changes from here on needs another copy.
  const { atime, mtime } = await stat(audioPath)
  const unfinished = join(WORKBENCH_CACHE_DIR, `${randomUUID()}.m4a`)
  const [name, command, args] =
    FFMPEG_EXTENSIONS.includes(extension) || !isMac()
      ? (['ffmpeg remux', ffmpegBin(), ['-y', '-i', audioPath, '-vn', ...AAC_ENCODE, unfinished]] as const)
      : (['afconvert', 'afconvert', ['-f', 'm4af', '-d', 'aac', audioPath, unfinished]] as const)
  try {
    const { code } = await runChild(command, args)
    if (code !== 0 || !isWholeMp4(unfinished)) throw new Error(`${name} failed with code ${code}`)
    await utimes(unfinished, atime, mtime)
    await rename(unfinished, copy)
  } finally {
    await rm(unfinished, { force: true })
  }
}
