import fs from 'node:fs'
import { between, pick, seededRandom } from '../scripts/sample-library/random.ts'
import { TakeRecorder } from '../src/takes/recorder.ts'
import { dieAtChange } from './dieAtChange.ts'

const FRAME = 4

/** Part of an endless recording in which no two frames are the same. */
export function song(start: number, end: number) {
  const bytes = Buffer.alloc(end - start)
  for (let at = 0; at < bytes.length; at += FRAME) bytes.writeUInt32LE((start + at) / FRAME, at)
  return bytes
}

/** In place of an encoder, so that each byte of a finished take can be looked at. */
export const copyAsIs = async (wavPath: string, outputPath: string) =>
  fs.writeFileSync(outputPath, fs.readFileSync(wavPath))

/**
 * Starts as the app does and records one take after the other, from a sender that is often wrong about what has arrived.
 * Tells on its error output what was acknowledged of each.
 */
export async function recordUntilKilled(folder: string, seed: number) {
  const random = seededRandom(seed, 0)
  const { writeSync } = fs
  dieAtChange(Math.floor(between(random, 0, 120)))
  const recorder = new TakeRecorder(folder, copyAsIs)
  await recorder.recover()
  for (;;) {
    const { sourceId } = recorder.begin({
      parentSourceId: 'memo-1',
      sampleRate: 48_000,
      channels: 1,
      inputName: null,
      title: null,
    })
    let written = 0
    for (let chunks = between(random, 0, 12); chunks > 0; chunks--) {
      const length = FRAME * Math.ceil(between(random, 0, 3000))
      // In order, sent again, overlapping the end, or after a gap.
      const start = Math.max(0, written + pick(random, [0, 0, 0, -length, -FRAME, FRAME]))
      const answer = recorder.append(sourceId, start, song(start, start + length))
      if (answer.ok || answer.reason === 'offset') written = answer.written
      writeSync(2, `${sourceId} ${written}\n`)
    }
    await recorder.finish(sourceId)
  }
}
