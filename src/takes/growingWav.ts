import { closeSync, openSync } from 'node:fs'
import {
  MAX_WAV_DATA_BYTES,
  WAV_HEADER_BYTES,
  type WavFormat,
  wavFrameBytes,
  wavHeader,
  wavSeconds,
  writeWavSizes,
} from '../audio/floatWav.ts'
import { writeAt } from '../filesystem/writeAt.ts'

/** The sizes in the file's header can't count any more samples. */
export class TakeFullError extends Error {
  constructor() {
    super('take file is full')
    this.name = 'TakeFullError'
  }
}

/** A WAV that can be played at any moment, whatever stops the process that writes it. */
export class GrowingWav {
  readonly path: string
  readonly format: WavFormat
  private file: number | null
  private written = 0

  constructor(path: string, format: WavFormat) {
    this.path = path
    this.format = format
    this.file = openSync(path, 'w')
    try {
      writeAt(this.file, wavHeader(format, 0), 0)
    } catch (error) {
      this.close()
      throw error
    }
  }

  get dataBytes() {
    return this.written
  }

  get seconds() {
    return wavSeconds(this.format, this.written)
  }

  /** After a failure none of the chunk counts, and the same chunk can be sent again. */
  append(chunk: Uint8Array) {
    if (this.file === null) throw new Error('take file is closed')
    if (chunk.length % wavFrameBytes(this.format) !== 0) {
      // One stray byte would shift every sample after it.
      throw new Error(`chunk of ${chunk.length} bytes is not whole frames`)
    }
    if (!chunk.length) return
    const dataBytes = this.written + chunk.length
    if (dataBytes > MAX_WAV_DATA_BYTES) throw new TakeFullError()
    // Samples first: sizes must never promise what isn't there.
    writeAt(this.file, chunk, WAV_HEADER_BYTES + this.written)
    writeWavSizes(this.file, dataBytes)
    this.written = dataBytes
  }

  close() {
    if (this.file !== null) closeSync(this.file)
    this.file = null
  }
}
