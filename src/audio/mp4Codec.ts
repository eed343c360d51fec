import { closeSync, fstatSync, openSync, readSync } from 'node:fs'

export const AAC_CODEC = 'mp4a'
/** What an .m4a takes as it is: AAC and Apple Lossless. */
export const M4A_CODECS: readonly string[] = [AAC_CODEC, 'alac']
/** The web view can't decode Apple Lossless. */
const BROWSER_PLAYABLE_MP4_CODECS: readonly string[] = [AAC_CODEC]

/** The way down to the description of a track's samples, and to the parts of them that are played. */
const CONTAINERS = new Set(['moov', 'trak', 'mdia', 'minf', 'stbl', 'edts'])

interface Atom {
  type: string
  contentStart: number
  /** As the atom says; a file that was cut off ends before. */
  end: number
}

function readBytes(file: number, position: number, length: number) {
  const bytes = Buffer.alloc(length)
  return bytes.subarray(0, readSync(file, bytes, 0, length, position))
}

/** Null for what can't be an atom, and at the end of the atoms. */
function readAtom(file: number, start: number, parentEnd: number): Atom | null {
  const header = readBytes(file, start, 16)
  if (parentEnd - start < 8 || header.length < 8) return null
  const shortSize = header.readUInt32BE(0)
  const isLong = shortSize === 1
  if (isLong && header.length < 16) return null
  const headerSize = isLong ? 16 : 8
  const size = isLong ? Number(header.readBigUInt64BE(8)) : shortSize || parentEnd - start
  if (size < headerSize) return null
  return { type: header.toString('latin1', 4, 8), contentStart: start + headerSize, end: start + size }
}

/** What `read` can tell from the start of an atom of this type, of the first track of which it can tell anything. */
function findInTracks<T>(
  file: number,
  type: string,
  read: (start: Buffer) => T | null,
  start: number,
  end: number,
): T | null {
  for (let atom = readAtom(file, start, end); atom; atom = readAtom(file, atom.end, end)) {
    const contentEnd = Math.min(atom.end, end)
    if (atom.type === type) {
      return read(readBytes(file, atom.contentStart, Math.min(16, contentEnd - atom.contentStart)))
    }
    if (!CONTAINERS.has(atom.type)) continue
    const found = findInTracks(file, type, read, atom.contentStart, contentEnd)
    if (found !== null) return found
  }
  return null
}

/** The first entry's format code stands after version, flags, count and the entry's size. */
const readSampleFormat = (start: Buffer) =>
  start.length === 16 && start.readUInt32BE(4) > 0 ? start.toString('latin1', 12, 16) : null

/** What can be read of an MP4; null when the file is none, or can't be read. */
function readMp4<T>(path: string, read: (file: number, size: number) => T) {
  let file: number | undefined
  try {
    file = openSync(path, 'r')
    const { size } = fstatSync(file)
    return readAtom(file, 0, size)?.type === 'ftyp' ? read(file, size) : null
  } catch {
    return null
  } finally {
    if (file !== undefined) closeSync(file)
  }
}

/**
 * The four letters that name the codec of an MP4, or null when this can't tell, which doesn't mean that nobody can play
 * the file. Only headers are read, so it's quick wherever in the file they lie.
 */
export const readMp4AudioCodec = (path: string) =>
  readMp4(path, (file, size) => findInTracks(file, 'stsd', readSampleFormat, 0, size))

const hasSeveralEdits = (start: Buffer) => (start.length >= 8 && start.readUInt32BE(4) > 1) || null

/**
 * Whether an MP4 plays several parts of what it holds, as one may from which something in the middle was cut out. When
 * ffmpeg copies such a file without decoding it, up to a second of what was cut out is heard again before each part.
 */
export const isPiecedTogether = (path: string) =>
  readMp4(path, (file, size) => findInTracks(file, 'elst', hasSeveralEdits, 0, size)) === true

/** An encoder's own lead-in is shorter. */
const HIDDEN_SAMPLES = 6000

/** The first part's start stands after version, flags, count and that part's length. */
const startsLate = (start: Buffer) => (start.length === 16 && start.readInt32BE(12) > HIDDEN_SAMPLES) || null

/** Whether an .m4a of ffmpeg's, which counts in samples, holds sound before the place where it begins to play. */
export const hidesSoundBefore = (path: string) =>
  readMp4(path, (file, size) => findInTracks(file, 'elst', startsLate, 0, size)) === true

function endsWhole(file: number, size: number) {
  let describesSound = false
  let end = 0
  for (let atom = readAtom(file, 0, size); atom; atom = readAtom(file, end, size)) {
    describesSound ||= atom.type === 'moov'
    end = atom.end
  }
  return describesSound && end === size
}

/**
 * Whether an MP4 was written to its end. When a disk fills up, ffmpeg may tell of success without the last part, which
 * says where the sound lies: nothing plays the rest.
 */
export const isWholeMp4 = (path: string) => readMp4(path, endsWhole) === true

export function isBrowserPlayableMp4(path: string) {
  const codec = readMp4AudioCodec(path)
  return codec === null || BROWSER_PLAYABLE_MP4_CODECS.includes(codec)
}
