import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { WavFormat } from '../audio/floatWav.ts'
import { logger } from '../diagnostics/logger.ts'
import { NEW_RECORDING_PREFIX, TAKE_PREFIX } from '../shared/sourceIds.ts'
import { MAX_TAKE_CHANNELS } from '../shared/takes.ts'
import { claimTake } from './claimTake.ts'
import { takePartialWavName } from './fileNames.ts'
import { GrowingWav } from './growingWav.ts'
import { type TakeEncoder, TakeSaver } from './saver.ts'
import { type NewTakeSidecar, writeTakeSidecar } from './sidecar.ts'

const LOWEST_SAMPLE_RATE = 8_000
const HIGHEST_SAMPLE_RATE = 384_000

export interface TakeOptions extends WavFormat {
  /** The track it's recorded of; null for a new recording. */
  parentSourceId: string | null
  inputName: string | null
  /** Only a new recording has one: a take is named by its family. */
  title: string | null
  /** The words-only track that a new recording is made on. */
  fromNote?: string
}

/** `written` counts the bytes of samples that the take's file holds. */
export type TakeAppendResult =
  | { ok: true; written: number }
  | { ok: false; reason: 'offset'; written: number }
  | { ok: false; reason: 'unknown' }

export class TakeBusyError extends Error {
  constructor() {
    super('A take is already being recorded')
    this.name = 'TakeBusyError'
  }
}

interface OpenTake {
  sourceId: string
  wav: GrowingWav
  sidecar: NewTakeSidecar
  /** Lets other recorders at its files again. */
  release: () => void
}

/**
 * Records one take at a time, into files that hold all that arrived whatever stops the process. What a quit, a crash or
 * a failed encode leaves behind is finished by `recover` at the next start.
 */
export class TakeRecorder {
  readonly folder: string
  private readonly saver: TakeSaver
  private readonly now: () => Date
  private open: OpenTake | null = null
  private savesUnderWay = 0

  constructor(folder: string, encode: TakeEncoder, now = () => new Date()) {
    this.folder = folder
    this.saver = new TakeSaver(folder, encode, now)
    this.now = now
  }

  get current() {
    if (!this.open) return null
    const { sourceId, wav, sidecar } = this.open
    return { sourceId, parentSourceId: sidecar.parentSourceId, seconds: wav.seconds }
  }

  /** A take is being recorded, or made a finished one. */
  get isAtWork() {
    return this.open !== null || this.savesUnderWay > 0
  }

  begin({ parentSourceId, inputName, title, fromNote, ...wanted }: TakeOptions) {
    if (this.open) throw new TakeBusyError()
    const sampleRate = Math.round(wanted.sampleRate)
    const channels = Math.round(wanted.channels)
    if (!(sampleRate >= LOWEST_SAMPLE_RATE && sampleRate <= HIGHEST_SAMPLE_RATE)) {
      throw new RangeError(`sample rate ${wanted.sampleRate} is out of range`)
    }
    if (!(channels >= 1 && channels <= MAX_TAKE_CHANNELS)) {
      throw new RangeError(`${wanted.channels} channels is out of range`)
    }
    mkdirSync(this.folder, { recursive: true })
    const sourceId = `${parentSourceId ? TAKE_PREFIX : NEW_RECORDING_PREFIX}${randomUUID()}`
    const recordedAt = this.now().toISOString()
    const sidecar: NewTakeSidecar = {
      parentSourceId: parentSourceId || null,
      recordedAt,
      inputName: inputName?.trim() || null,
      sampleRate,
      channels,
      durationSeconds: null,
      ...(!parentSourceId && { title: title?.trim() || null }),
      ...(fromNote && { fromNote }),
    }
    const release = claimTake(this.folder, sourceId)
    if (!release) throw new TakeBusyError()
    const wavName = takePartialWavName(sourceId)
    try {
      // Before any sample: audio without it would have lost its track.
      writeTakeSidecar(this.folder, sourceId, sidecar)
      const wav = new GrowingWav(join(this.folder, wavName), { sampleRate, channels })
      this.open = { sourceId, wav, sidecar, release }
    } catch (error) {
      this.saver.remove(sourceId, wavName)
      release()
      throw error
    }
    logger.info('take.begin', { sourceId, parentSourceId: sidecar.parentSourceId, sampleRate, channels })
    return { sourceId, recordedAt }
  }

  /**
   * Takes the samples that start at a byte offset. What the file holds already is acknowledged; a gap or an overlap is
   * refused whole, and the sender goes on from `written`.
   */
  append(sourceId: string, offset: number, chunk: Uint8Array): TakeAppendResult {
    if (this.open?.sourceId !== sourceId) return { ok: false, reason: 'unknown' }
    const { wav } = this.open
    if (offset + chunk.length <= wav.dataBytes) return { ok: true, written: wav.dataBytes }
    if (offset !== wav.dataBytes) return { ok: false, reason: 'offset', written: wav.dataBytes }
    wav.append(chunk)
    return { ok: true, written: wav.dataBytes }
  }

  /**
   * Resolves once the take is encoded; another may begin and this one can be played as soon as the call returns. Null when
   * that take isn't open, or no sample of it ever arrived.
   */
  async finish(sourceId: string) {
    const take = this.close(sourceId)
    if (!take) return null
    this.savesUnderWay++
    try {
      return await this.saver.save(sourceId, takePartialWavName(sourceId), take.sidecar, take.wav)
    } finally {
      this.savesUnderWay--
      take.release()
    }
  }

  /** Throws the take away. */
  cancel(sourceId: string) {
    const take = this.close(sourceId)
    if (!take) return false
    this.saver.remove(sourceId, takePartialWavName(sourceId))
    take.release()
    logger.info('take.cancelled', { sourceId })
    return true
  }

  /** For when the app goes away: nobody can wait for an encode then, so the next start saves the take. */
  closeAll() {
    const take = this.open && this.close(this.open.sourceId)
    if (!take) return
    take.release()
    logger.info('take.left_for_recovery', { sourceId: take.sourceId, seconds: Math.round(take.wav.seconds) })
  }

  /** Saves what earlier runs left behind, and answers what is saved now. Takes may be recorded meanwhile. */
  async recover() {
    this.savesUnderWay++
    try {
      return await this.saver.recover()
    } finally {
      this.savesUnderWay--
    }
  }

  /** Another take may begin as soon as this one is closed. */
  private close(sourceId: string) {
    const take = this.open
    if (take?.sourceId !== sourceId) return null
    this.open = null
    take.wav.close()
    return take
  }
}
