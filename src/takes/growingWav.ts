import { closeSync, fstatSync, openSync, readSync, writeSync } from 'node:fs'

export interface WavFormat {
  sampleRate: number
  channels: number
}

export const WAV_HEADER_BYTES = 44
/** 32-bit float, as the window captures it: nothing is clipped or rounded before the encode. */
export const BYTES_PER_SAMPLE = 4

const FLOAT_FORMAT = 3
const RIFF_SIZE_AT = 4
const DATA_SIZE_AT = 40
const LARGEST_SIZE = 2 ** 32 - 1

const frameBytes = ({ channels }: WavFormat) => channels * BYTES_PER_SAMPLE

const riffSize = (dataBytes: number) => WAV_HEADER_BYTES - 8 + dataBytes

export const wavSeconds = (format: WavFormat, dataBytes: number) =>
  dataBytes / (format.sampleRate * frameBytes(format))

export function wavHeader(format: WavFormat, dataBytes: number) {
  const header = Buffer.alloc(WAV_HEADER_BYTES)
  header.write('RIFF', 0, 'latin1')
  header.writeUInt32LE(riffSize(dataBytes), RIFF_SIZE_AT)
  header.write('WAVEfmt ', 8, 'latin1')
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(FLOAT_FORMAT, 20)
  header.writeUInt16LE(format.channels, 22)
  header.writeUInt32LE(format.sampleRate, 24)
  header.writeUInt32LE(format.sampleRate * frameBytes(format), 28)
  header.writeUInt16LE(frameBytes(format), 32)
  header.writeUInt16LE(BYTES_PER_SAMPLE * 8, 34)
  header.write('data', 36, 'latin1')
  header.writeUInt32LE(dataBytes, DATA_SIZE_AT)
  return header
}

/** The system may take fewer bytes at a time than it's given. */
function writeAt(file: number, bytes: Uint8Array, position: number) {
  for (let done = 0; done < bytes.length; ) {
    done += writeSync(file, bytes, done, bytes.length - done, position + done)
  }
}

function writeSizeAt(file: number, size: number, position: number) {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32LE(size)
  writeAt(file, bytes, position)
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
    writeAt(this.file, wavHeader(format, 0), 0)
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
    if (chunk.length % frameBytes(this.format) !== 0) {
      // One stray byte would shift every sample after it.
      throw new Error(`chunk of ${chunk.length} bytes is not whole frames`)
    }
    if (!chunk.length) return
    const dataBytes = this.written + chunk.length
    if (riffSize(dataBytes) > LARGEST_SIZE) throw new Error('take file is full')
    // Samples first: sizes must never promise what isn't there.
    writeAt(this.file, chunk, WAV_HEADER_BYTES + this.written)
    writeSizeAt(this.file, riffSize(dataBytes), RIFF_SIZE_AT)
    writeSizeAt(this.file, dataBytes, DATA_SIZE_AT)
    this.written = dataBytes
  }

  close() {
    if (this.file !== null) closeSync(this.file)
    this.file = null
  }
}

function withFile<T>(path: string, flags: string, work: (file: number) => T) {
  const file = openSync(path, flags)
  try {
    return work(file)
  } finally {
    closeSync(file)
  }
}

/** Counts the whole frames that a file holds into its header, and answers their bytes. */
export const repairWav = (path: string, format: WavFormat) =>
  withFile(path, 'r+', (file) => {
    const held = Math.max(0, fstatSync(file).size - WAV_HEADER_BYTES)
    const dataBytes = held - (held % frameBytes(format))
    writeAt(file, wavHeader(format, dataBytes), 0)
    return dataBytes
  })

/** Null when the file isn't a float WAV as takes are. */
export const readWavFormat = (path: string): WavFormat | null =>
  withFile(path, 'r', (file) => {
    const header = Buffer.alloc(WAV_HEADER_BYTES)
    if (readSync(file, header, 0, WAV_HEADER_BYTES, 0) < WAV_HEADER_BYTES) return null
    if (header.toString('latin1', 0, 4) !== 'RIFF' || header.toString('latin1', 8, 12) !== 'WAVE') return null
    if (header.readUInt16LE(20) !== FLOAT_FORMAT) return null
    const format = { channels: header.readUInt16LE(22), sampleRate: header.readUInt32LE(24) }
    return format.channels && format.sampleRate ? format : null
  })
