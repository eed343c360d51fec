import { closeSync, fstatSync, openSync, readSync } from 'node:fs'
import { writeAt } from '../filesystem/writeAt.ts'

/** A WAV of 32-bit float samples, as the window captures them: nothing is clipped or rounded before the encode. */
export interface WavFormat {
  sampleRate: number
  channels: number
}

export const WAV_HEADER_BYTES = 44
const BYTES_PER_SAMPLE = 4
const FLOAT_FORMAT = 3
const RIFF_SIZE_AT = 4
const DATA_SIZE_AT = 40

const riffSize = (dataBytes: number) => WAV_HEADER_BYTES - 8 + dataBytes

/** The sizes in a WAV's header can't count more than this. */
export const MAX_WAV_DATA_BYTES = 2 ** 32 - 1 - riffSize(0)

/** One sample of each channel. */
export const wavFrameBytes = ({ channels }: WavFormat) => channels * BYTES_PER_SAMPLE

export const wavSeconds = (format: WavFormat, dataBytes: number) =>
  dataBytes / (format.sampleRate * wavFrameBytes(format))

export function wavHeader(format: WavFormat, dataBytes: number) {
  const header = Buffer.alloc(WAV_HEADER_BYTES)
  header.write('RIFF', 0, 'latin1')
  header.writeUInt32LE(riffSize(dataBytes), RIFF_SIZE_AT)
  header.write('WAVEfmt ', 8, 'latin1')
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(FLOAT_FORMAT, 20)
  header.writeUInt16LE(format.channels, 22)
  header.writeUInt32LE(format.sampleRate, 24)
  header.writeUInt32LE(format.sampleRate * wavFrameBytes(format), 28)
  header.writeUInt16LE(wavFrameBytes(format), 32)
  header.writeUInt16LE(BYTES_PER_SAMPLE * 8, 34)
  header.write('data', 36, 'latin1')
  header.writeUInt32LE(dataBytes, DATA_SIZE_AT)
  return header
}

function writeSizeAt(file: number, size: number, position: number) {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32LE(size)
  writeAt(file, bytes, position)
}

/** Says in the header of an open WAV how much it holds now. */
export function writeWavSizes(file: number, dataBytes: number) {
  writeSizeAt(file, riffSize(dataBytes), RIFF_SIZE_AT)
  writeSizeAt(file, dataBytes, DATA_SIZE_AT)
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
    const dataBytes = held - (held % wavFrameBytes(format))
    writeAt(file, wavHeader(format, dataBytes), 0)
    return dataBytes
  })

/** Null when the file isn't a float WAV. */
export const readWavFormat = (path: string): WavFormat | null =>
  withFile(path, 'r', (file) => {
    const header = Buffer.alloc(WAV_HEADER_BYTES)
    if (readSync(file, header, 0, WAV_HEADER_BYTES, 0) < WAV_HEADER_BYTES) return null
    if (header.toString('latin1', 0, 4) !== 'RIFF' || header.toString('latin1', 8, 12) !== 'WAVE') return null
    if (header.readUInt16LE(20) !== FLOAT_FORMAT) return null
    const format = { channels: header.readUInt16LE(22), sampleRate: header.readUInt32LE(24) }
    return format.channels && format.sampleRate ? format : null
  })
