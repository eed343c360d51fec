import { existsSync } from 'node:fs'
import { parse } from 'node:path'
import { ffmpegBin } from '../runtime/binaries.ts'
import { runTool } from '../runtime/runTool.ts'
import { AAC_ENCODE } from './encodeAac.ts'
import { parseFileFacts } from './fileFacts.ts'
import { AAC_CODEC, isPiecedTogether, isWholeMp4, M4A_CODECS, readMp4AudioCodec } from './mp4Codec.ts'
import { quietFfmpeg } from './runFfmpeg.ts'

/** What an .m4a needs: the first sound track, byte for byte. */
const COPY_AUDIO = ['-map', '0:a:0', '-c', 'copy']

const noAudioFor = (wanted: string) => `ffmpeg produced no audio for the ${wanted}`

async function writeAudio(args: readonly string[], outputPath: string, wanted: string) {
  const { code, stderr } = await quietFfmpeg([...args, '-y', outputPath])
  if (code !== 0) throw new Error(`ffmpeg cut failed (${code}): ${stderr.trim()}`)
  if (!isWholeMp4(outputPath)) throw new Error(noAudioFor(wanted))
}

export const canStreamCopy = (path: string) =>
  readMp4AudioCodec(path) === AAC_CODEC && !isPiecedTogether(path)

export interface Cut {
  audioPath: string
  /** An .m4a. After a failure part of it may be there. */
  outputPath: string
  startSeconds: number
  endSeconds: number
}

/** Writes a part of a recording. AAC in one piece is copied, to the nearest 23 ms; anything else is encoded once. */
export async function cutRange({ audioPath, outputPath, startSeconds, endSeconds }: Cut) {
  if (!existsSync(audioPath)) throw new Error(`Audio not found: ${audioPath}`)
  const start = Math.max(0, startSeconds)
  if (!(endSeconds > start)) {
    throw new Error(`Cut range must be positive (got ${start} to ${endSeconds})`)
  }
  const streamCopied = canStreamCopy(audioPath)
  const seek = ['-ss', start.toFixed(3)]
  const input = ['-i', audioPath]
  // Seeking before the input skips the lead-in unread, but loses its way where parts follow each other.
  const from = isPiecedTogether(audioPath) ? [...input, ...seek] : [...seek, ...input]
  const range = [...from, '-t', (endSeconds - start).toFixed(3), '-vn']
  const codec = streamCopied ? COPY_AUDIO : AAC_ENCODE
  await writeAudio([...range, ...codec], outputPath, 'cut')
  // After the end of the recording ffmpeg finds nothing, tells of success, and may give the file a length all the same.
  const firstSound = ['-i', outputPath, '-frames:a', '1', '-f', 's16le', '-']
  const { stdout, stderr } = await runTool(ffmpegBin(), ['-hide_banner', ...firstSound])
  if (stdout.length === 0) throw new Error(noAudioFor('cut'))
  return { path: outputPath, streamCopied, durationSeconds: parseFileFacts(stderr).durationSeconds }
}

/** Puts a recording's sound into an .m4a as it is. False, and nothing written, when it has to be encoded for that. */
export async function rewrapAsM4a({ audioPath, outputPath }: Pick<Cut, 'audioPath' | 'outputPath'>) {
  const codec = readMp4AudioCodec(audioPath)
  if (codec === null || !M4A_CODECS.includes(codec) || isPiecedTogether(audioPath)) return false
  const args = ['-i', audioPath, '-vn', ...COPY_AUDIO, '-movflags', '+faststart', '-f', 'ipod']
  await writeAudio(args, outputPath, '.m4a')
  return true
}

export const partFilename = (name: string) => `${parse(name).name} (part).m4a`

export function partTitle(title: string | null | undefined) {
  const trimmed = title?.trim()
  if (!trimmed) return null
  return trimmed.endsWith('(part)') ? trimmed : `${trimmed} (part)`
}
