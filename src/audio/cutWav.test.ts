/*
 * Runs the real ffmpeg on sounds from its own generators and checks the WAV that cutWav writes,
 * header and samples. Inputs and cuts share one folder that goes after the last test, so a name
 * used twice overwrites the earlier file. One test puts another command in ffmpeg's place through
 * FFMPEG_PATH, once the real one has made the input.
 */
import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, it, onTestFinished, vi } from 'vitest'
import { makeCommand, withoutRoom } from '../../test/standIns.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { ffmpegBin } from '../runtime/binaries.ts'
import { cutWav } from './cutWav.ts'

const home = makeTempFolder('cut-wav-')
afterAll(() => removeFolder(home))

it('writes the wanted part as mono 16-bit samples at the wanted rate', async () => {
  const audioPath = join(home, "two tones, it's stereo.m4a")
  // A low tone for two seconds, then silence.
  const source = 'aevalsrc=sin(1000*t)*lt(t\\,2)|sin(1000*t)*lt(t\\,2):s=44100:d=4'
  execFileSync(ffmpegBin(), ['-v', 'error', '-f', 'lavfi', '-i', source, '-c:a', 'aac', audioPath])
  const outputPath = join(home, 'part.wav')
  await cutWav({ audioPath, outputPath, startSeconds: 1.5, seconds: 1, sampleRate: 8000 })

  const wav = readFileSync(outputPath)
  // Bytes 22, 24 and 34 of a WAV hold the channels, the rate and the bits of a sample.
  expect([wav.readUInt16LE(22), wav.readUInt32LE(24), wav.readUInt16LE(34)]).toEqual([1, 8000, 16])
  // The samples begin 8 bytes after the start of the chunk's name: four letters and a size of 32
  // bits. The name is searched for, since other chunks may stand before it.
  const data = wav.subarray(wav.indexOf('data') + 8)
  const peak = (from: number, to: number) => {
    // A second is 8000 samples of 2 bytes, so 0.6 s begins at byte 9600.
    const part = data.subarray(from * 16_000, to * 16_000)
    return Math.max(...Array.from({ length: part.length / 2 }, (_, index) => part.readInt16LE(index * 2)))
  }
  expect(data.length).toBe(16_000)
  // The part begins at 1.5 s and the tone ends at 2 s, so the sound stops 0.5 s into it. A tenth
  // of a second on either side is left out, as AAC blurs the edge.
  expect(peak(0, 0.4)).toBeGreaterThan(20_000)
  expect(peak(0.6, 1)).toBeLessThan(500)
})

it('cuts parts that fit together, wherever they begin', async () => {
  const audioPath = join(home, 'siren.m4a')
  const siren = 'aevalsrc=0.8*sin(3000*t+900*sin(3*t)):s=44100:d=5'
  execFileSync(ffmpegBin(), ['-v', 'error', '-f', 'lavfi', '-i', siren, '-aac_pns', '0', audioPath])
  const cut = async (startSeconds = 0, endSeconds?: number) => {
    const outputPath = join(home, `from ${startSeconds}.wav`)
    // Without an end this stays undefined, and the cut runs to the end of the recording.
    const seconds = endSeconds && endSeconds - startSeconds
    await cutWav({ audioPath, outputPath, startSeconds, seconds, sampleRate: 44_100 })
    const wav = readFileSync(outputPath)
    return wav.subarray(wav.indexOf('data') + 8)
  }
  // The third and the last lie between two samples.
  const edges = [0, 0.3, 1.235, 3.5171, 4.995]
  // The last edge has no follower, so its part is open. At 44,100 Hz 1.235 s is frame 54,463.5:
  // the part that ends there and the one that begins there must round to the same frame, or a
  // sample is lost or doubled.
  const parts = await Promise.all(edges.map((start, at) => cut(start, edges[at + 1])))
  // The whole is written to the same "from 0.wav" as the first part, so it may only be cut once
  // the parts have been read.
  expect(Buffer.concat(parts).equals(await cut())).toBe(true)
})

it('fails when the disk is full at the very end, which ffmpeg mentions and forgives', async () => {
  onTestFinished(() => void vi.unstubAllEnvs())
  const audioPath = join(home, 'a second.wav')
  execFileSync(ffmpegBin(), ['-v', 'error', '-f', 'lavfi', '-i', 'sine=d=1', audioPath])
  // The real path is asked for before the variable changes, so the new command wraps ffmpeg and
  // not itself.
  vi.stubEnv('FFMPEG_PATH', makeCommand(home, 'ffmpeg', withoutRoom(ffmpegBin())))
  const cut = cutWav({ audioPath, outputPath: join(home, 'cut-off.wav'), startSeconds: 0, seconds: 1 })
  await expect(cut).rejects.toThrow('Error writing trailer')
})

it('says what ffmpeg had against a file', async () => {
  const cut = { audioPath: join(home, 'missing.m4a'), outputPath: join(home, 'no.wav') }
  // The s flag lets the dot run over line breaks in ffmpeg's message.
  await expect(cutWav({ ...cut, startSeconds: 0, seconds: 1 })).rejects.toThrow(
    /^ffmpeg failed \(\d+\): .*No such file/s,
  )
})
