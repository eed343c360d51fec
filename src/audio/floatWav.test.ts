/*
 * Checks WAV headers on small files made by hand: what repairWav counts into them, what
 * readWavFormat turns away, and how wavSeconds reckons with channels. Before each test a new
 * folder is made and the shared path set to a file in it.
 */
import { appendFileSync, readFileSync, statSync, truncateSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { readWavFormat, repairWav, wavHeader, wavSeconds } from './floatWav.ts'

const MONO = { sampleRate: 48_000, channels: 1 }
const STEREO = { sampleRate: 44_100, channels: 2 }

let path: string

beforeEach(() => {
  const folder = makeTempFolder('pellucrane-wav-')
  path = join(folder, 'sound.wav')
  onTestFinished(() => removeFolder(folder))
})

const sizes = () => {
  const file = readFileSync(path)
  return { riff: file.readUInt32LE(4), data: file.readUInt32LE(40), held: file.length - 44 }
}

// A mono frame has 4 bytes, so 8 of 10 held bytes count. A negative number is cut off the header
// instead: -24 leaves 20 of its 44 bytes.
test.each([
  ['samples that its sizes do not count yet', 16, 16],
  ['half a sample at its end', 10, 8],
  ['a header cut off', -24, 0],
  ['nothing', -44, 0],
])('a file with %s is made whole', (_, held, counted) => {
  writeFileSync(path, wavHeader(MONO, 4))
  if (held > 0) appendFileSync(path, Buffer.alloc(held, 1))
  else truncateSync(path, 44 + held)
  expect(readWavFormat(path)).toEqual(held > 0 ? MONO : null)
  expect(repairWav(path, MONO)).toBe(counted)
  // Half a sample isn't counted, but stays in the file: with 10 bytes held, data says 8, riff says
  // 44, and the file keeps its 54 bytes.
  expect(sizes()).toEqual({ riff: 36 + counted, data: counted, held: Math.max(0, held) })
  expect(statSync(path).size).toBe(44 + Math.max(0, held))
})

test.each([
  ['another kind of file', 0, 'JUNK'],
  ['16-bit samples', 20, '\x01'],
  ['no channels', 22, '\0'],
])('a file with %s is no float WAV', (_, at, bytes) => {
  const header = wavHeader(MONO, 0)
  // The fields are little-endian, so one byte is enough: it turns format 3 into 1, or one channel
  // into none.
  header.write(bytes, at, 'latin1')
  writeFileSync(path, header)
  expect(readWavFormat(path)).toBeNull()
})

test('seconds count each channel once', () => {
  expect(wavSeconds(MONO, 96_000)).toBe(0.5)
  expect(wavSeconds(STEREO, 44_100 * 8)).toBe(1)
})
