import { rm, writeFile } from 'node:fs/promises'
import { join, parse } from 'node:path'
import { cutRange, partFilename } from '../audio/cut.ts'
import { encodeToAacM4a } from '../audio/encodeAac.ts'
import { logger } from '../diagnostics/logger.ts'
import { shownMessage } from '../filesystem/shownMessage.ts'
import type { Library } from '../library/library.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { NO_AUDIO, RECORDING_NOT_FOUND } from './forRecording.ts'
import type { ShareRequest } from './readShareRequest.ts'
import { clampShareRange, type ShareRange } from './shareRange.ts'

/** Sound that is ready to leave the app, under the name that people get it by. */
interface ShareAudio {
  ok: true
  path: string
  filename: string
  /** A part that was cut here, and is told to be one. */
  ranged: boolean
  /** Encoded here. */
  compressed: boolean
}

export type PreparedShareAudio = ShareAudio | { ok: false; status: number; error: string }

const refuse = (status: number, error: string) => ({ ok: false, status, error }) as const

/** Nobody wants a hundred megabytes of plain samples in a message. When they can't be encoded, they're better than nothing. */
async function saveUpload(folder: string, { body, filename }: ShareRequest): Promise<ShareAudio> {
  const path = join(folder, filename)
  await writeFile(path, body)
  const asSent = { ok: true, path, filename, ranged: false, compressed: false } as const
  if (!/\.wav$/i.test(filename)) return asSent
  const encodedName = filename.replace(/wav$/i, 'm4a')
  const encoded = { ...asSent, path: join(folder, encodedName), filename: encodedName, compressed: true }
  try {
    await encodeToAacM4a(path, encoded.path)
  } catch (error) {
    logger.warn('share.encode_failed', { message: errorMessage(error) })
    return asSent
  }
  await rm(path, { force: true })
  return encoded
}

async function cutPart(
  folder: string,
  { filename: whole, recordingId, isTrim }: ShareRequest,
  range: ShareRange,
  library: Library,
): Promise<PreparedShareAudio> {
  if (!recordingId) return refuse(400, 'recordingId is required to share part of a take')
  const recording = await library.findWhole(recordingId)
  if (!recording) return refuse(404, RECORDING_NOT_FOUND)
  const audioPath = await library.resolveAudio(recording)
  if (!audioPath) return refuse(404, NO_AUDIO)
  const filename = isTrim ? `${parse(whole).name}.m4a` : partFilename(whole)
  // Of a trim nothing more may go out, however short it is.
  const part = isTrim ? range : clampShareRange(range, recording.durationSeconds)
  try {
    const { path, streamCopied } = await cutRange({ audioPath, outputPath: join(folder, filename), ...part })
    return { ok: true, path, filename, ranged: !isTrim, compressed: !streamCopied }
  } catch (error) {
    return refuse(500, shownMessage(error))
  }
}

/** Puts the sound that a request is about into the folder: what the window sent, or a part of the recording's own file. */
export const prepareShareAudio = (library: Library, folder: string, request: ShareRequest) =>
  request.range ? cutPart(folder, request, request.range, library) : saveUpload(folder, request)
