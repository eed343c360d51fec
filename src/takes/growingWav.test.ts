import { execFileSync } from 'node:child_process'
import { closeSync, constants, openSync, readFileSync, readSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { readWavFormat } from '../audio/floatWav.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { GrowingWav } from './growingWav.ts'

const MONO = { sampleRate: 48_000, channels: 1 }
const STEREO = { sampleRate: 44_100, channels: 2 }

let path: string

beforeEach(() => {
  const folder = makeTempFolder('pellucrane-wav-')
  path = join(folder, 'take.wav')
  onTestFinished(() => removeFolder(folder))
})

const sizes = () => {
  const file = readFileSync(path)
  return { riff: file.readUInt32LE(4), data: file.readUInt32LE(40), held: file.length - 44 }
}

test('after every append the file is a whole WAV of all that was given', () => {
  const wav = new GrowingWav(path, STEREO)
  expect(sizes()).toEqual({ riff: 36, data: 0, held: 0 })
  wav.append(Buffer.alloc(16, 1))
  wav.append(Buffer.alloc(8, 2))
  wav.append(Buffer.alloc(0))
  expect(() => wav.append(Buffer.alloc(12))).toThrow('chunk of 12 bytes is not whole frames')
  expect(sizes()).toEqual({ riff: 60, data: 24, held: 24 })
  expect(readFileSync(path).subarray(44)).toEqual(Buffer.concat([Buffer.alloc(16, 1), Buffer.alloc(8, 2)]))
  expect(readWavFormat(path)).toEqual(STEREO)
  wav.close()
  wav.close()
  expect(() => wav.append(Buffer.alloc(8))).toThrow('take file is closed')
})

test('a file that its sizes cannot count any more takes no more samples', () => {
  const wav = new GrowingWav(path, MONO)
  onTestFinished(() => wav.close())
  const huge = new Proxy(Buffer.alloc(0), {
    get: (target, name) => (name === 'length' ? 2 ** 32 - 36 : Reflect.get(target, name)),
  })
  expect(() => wav.append(huge)).toThrow('take file is full')
  expect(sizes()).toEqual({ riff: 36, data: 0, held: 0 })
})

test('a file whose header cannot be written, as on a full disk, is not left open', () => {
  // A pipe takes nothing at a position, and tells its reader whether anybody still has it open.
  execFileSync('mkfifo', [path])
  const reader = openSync(path, constants.O_RDONLY | constants.O_NONBLOCK)
  onTestFinished(() => closeSync(reader))
  expect(() => new GrowingWav(path, MONO)).toThrow('ESPIPE')
  expect(readSync(reader, Buffer.alloc(1))).toBe(0)
})
