import { existsSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { probeFileFacts } from '../audio/fileFacts.ts'
import { readWavFormat, repairWav, type WavFormat, wavSeconds } from '../audio/floatWav.ts'
import { logger } from '../diagnostics/logger.ts'
import { flushFile } from '../filesystem/flushFile.ts'
import { namesIn } from '../filesystem/namesIn.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import type { SavedTake } from '../shared/takes.ts'
import { claimTake } from './claimTake.ts'
import {
  sourceIdFromLeftover,
  sourceIdFromTakeFile,
  takeAudioFileName,
  takePartialM4aName,
  takeSidecarName,
} from './fileNames.ts'
import { removeTakeFile } from './folder.ts'
import type { GrowingWav } from './growingWav.ts'
import { type NewTakeSidecar, readTakeSidecar, writeTakeSidecar } from './sidecar.ts'

/** Writes the WAV as AAC to the output path, or fails. */
export type TakeEncoder = (wavPath: string, outputPath: string) => Promise<unknown>

/** AAC comes in frames, which last longest at the lowest sample rate. */
const ENCODED_MAY_LACK_SECONDS = 0.2
/** For a busy machine: an encode that nobody could look into is thrown away. */
const PROBE_TIMEOUT_MS = 60_000

/** Only then may the samples go. ffmpeg tells of success also when a disk let it read no more than a part of them. */
async function holdsAll(encodedPath: string, seconds: number) {
  const { durationSeconds } = await probeFileFacts(encodedPath, PROBE_TIMEOUT_MS)
  return durationSeconds !== null && durationSeconds > seconds - ENCODED_MAY_LACK_SECONDS
}

/** Makes finished takes of recorded ones, now or at the next start. */
export class TakeSaver {
  private readonly folder: string
  private readonly encode: TakeEncoder
  private readonly now: () => Date

  constructor(folder: string, encode: TakeEncoder, now: () => Date) {
    this.folder = folder
    this.encode = encode
    this.now = now
  }

  async save(
    sourceId: string,
    partialName: string,
    sidecar: NewTakeSidecar,
    { dataBytes, seconds }: Pick<GrowingWav, 'dataBytes' | 'seconds'>,
  ) {
    if (!dataBytes) {
      this.remove(sourceId, partialName)
      logger.info('take.empty', { sourceId })
      return null
    }
    // From here on it's a finished take that people can play, encoded or not.
    const wavName = takeAudioFileName(sourceId, '.wav')
    renameSync(this.pathOf(partialName), this.pathOf(wavName))
    return this.encodeInto(sourceId, wavName, sidecar, seconds)
  }

  private async encodeInto(
    sourceId: string,
    wavName: string,
    sidecar: NewTakeSidecar,
    durationSeconds: number,
  ): Promise<SavedTake> {
    const { parentSourceId, title = null, takeNumber = null } = sidecar
    const partialName = takePartialM4aName(sourceId)
    const fileName = takeAudioFileName(sourceId)
    const take = { sourceId, parentSourceId, durationSeconds }
    try {
      writeTakeSidecar(this.folder, sourceId, { ...sidecar, durationSeconds, title, takeNumber })
      // An encoder that outlived a crash may still write to it; without a name that harms nothing.
      removeTakeFile(this.folder, partialName)
      await this.encode(this.pathOf(wavName), this.pathOf(partialName))
      // The shortest sounds have no length that ffmpeg would tell.
      const isLong = durationSeconds > ENCODED_MAY_LACK_SECONDS
      if (isLong && !(await holdsAll(this.pathOf(partialName), durationSeconds))) {
        throw new Error('The encoded take is shorter than what was recorded')
      }
      await flushFile(this.pathOf(partialName))
      // The user may have put it in the Trash by now; it must not come back.
      if (!existsSync(this.pathOf(wavName))) throw new Error('The recording was removed while it was encoded')
      renameSync(this.pathOf(partialName), this.pathOf(fileName))
    } catch (error) {
      removeTakeFile(this.folder, partialName)
      logger.warn('take.encode_failed', { sourceId, message: errorMessage(error) })
      return { ...take, fileName: wavName, encoded: false }
    }
    removeTakeFile(this.folder, wavName)
    logger.info('take.saved', { sourceId, seconds: Math.round(durationSeconds) })
    return { ...take, fileName, encoded: true }
  }

  /** Also the sidecar goes: nothing says that there was a take. */
  remove(sourceId: string, partialName: string) {
    removeTakeFile(this.folder, partialName)
    removeTakeFile(this.folder, takeSidecarName(sourceId))
  }

  /** Saves what earlier runs left behind, and answers what is saved now. Takes may be recorded meanwhile. */
  async recover() {
    const saved: SavedTake[] = []
    for (const name of namesIn(this.folder) ?? []) {
      const cutOff = sourceIdFromTakeFile(name, true)
      const sourceId = cutOff ?? (/\.wav$/i.test(name) ? sourceIdFromTakeFile(name) : null)
      const release = sourceId && claimTake(this.folder, sourceId)
      if (!release) continue
      try {
        // Encodes take a while: a take that was open when the folder was listed may have been finished since.
        if (!existsSync(this.pathOf(name))) continue
        const take = await (cutOff ? this.recoverPartial(sourceId, name) : this.recoverKept(sourceId, name))
        if (take) saved.push(take)
      } catch (error) {
        logger.warn('take.recover_failed', { sourceId, message: errorMessage(error) })
      } finally {
        release()
      }
    }
    this.removeLeftovers()
    return saved
  }

  private async recoverPartial(sourceId: string, wavName: string) {
    const path = this.pathOf(wavName)
    const sidecar = readTakeSidecar(this.folder, sourceId)
    const format = readWavFormat(path) ?? sidecar
    if (!format) {
      logger.warn('take.recover_unreadable', { sourceId })
      return null
    }
    const dataBytes = repairWav(path, format)
    const seconds = wavSeconds(format, dataBytes)
    logger.info('take.recovered', { sourceId, seconds: Math.round(seconds) })
    return this.save(sourceId, wavName, sidecar ?? this.lostSidecar(format), { dataBytes, seconds })
  }

  /** A WAV that wasn't encoded before, or outlived its encode because the app was killed. */
  private async recoverKept(sourceId: string, wavName: string) {
    const path = this.pathOf(wavName)
    const format = readWavFormat(path)
    if (!format) return null
    const seconds = wavSeconds(format, repairWav(path, format))
    const encodedPath = this.pathOf(takeAudioFileName(sourceId))
    if (existsSync(encodedPath)) {
      // Left there, it would bring the take back once the user puts the encoded audio in the Trash.
      if (await holdsAll(encodedPath, seconds)) removeTakeFile(this.folder, wavName)
      return null
    }
    const sidecar = readTakeSidecar(this.folder, sourceId) ?? this.lostSidecar(format)
    const take = await this.encodeInto(sourceId, wavName, sidecar, seconds)
    return take.encoded ? take : null
  }

  /** Its track is unknown, so such a take joins no family. */
  private lostSidecar({ sampleRate, channels }: WavFormat): NewTakeSidecar {
    const recordedAt = this.now().toISOString()
    return {
      parentSourceId: null,
      recordedAt,
      inputName: null,
      sampleRate,
      channels,
      durationSeconds: null,
    }
  }

  private removeLeftovers() {
    for (const name of namesIn(this.folder) ?? []) {
      const sourceId = sourceIdFromLeftover(name)
      const release = sourceId && claimTake(this.folder, sourceId)
      if (!release) continue
      // The release also removes a lock file that a crash left.
      removeTakeFile(this.folder, takePartialM4aName(sourceId))
      release()
    }
  }

  private pathOf(name: string) {
    return join(this.folder, name)
  }
}
