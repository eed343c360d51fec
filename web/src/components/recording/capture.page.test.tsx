/*
 * Checks the capture in a real browser against a made-up microphone whose samples count up from 0,
 * so that a lost, doubled or misplaced one shows. `listen` collects the samples and the length of
 * each block. The tests play pieces, of 480 frames unless told otherwise, then end the capture or
 * let the input go, and compare what came through.
 */
import { expect, test } from 'vitest'
import { sleep } from '../../lib/sleep.ts'
import { madeUpMicrophone } from '../../testing/madeUpMicrophone.ts'
import { captureFrom } from './capture.ts'

function listen() {
  const microphone = madeUpMicrophone()
  const samples: number[] = []
  const blocks: number[] = []
  const sound = captureFrom(microphone.track, (block) => {
    blocks.push(block.length)
    for (const sample of block) samples.push(sample)
  })
  return { ...microphone, sound, samples, blocks }
}

/** How many there are, if each is the next one. */
const countOf = (samples: readonly number[]) => {
  // For 0, 1, 3 this gives the text “3 at 2”, which fails a comparison with a number and says
  // where the order broke.
  const wrongAt = samples.findIndex((sample, at) => sample !== at)
  return wrongAt < 0 ? samples.length : `${samples[wrongAt]} at ${wrongAt}`
}

function beBusy(ms: number) {
  const until = performance.now() + ms
  while (performance.now() < until);
}

test('every sample comes in its order and in few blocks, also while the window is busy, until the microphone is gone', async () => {
  const { play, unplug, sound, samples, blocks } = listen()
  for (let piece = 0; piece < 50; piece++) await play()
  expect(await sound.format).toEqual({ sampleRate: 48_000, channels: 2 })
  beBusy(300)
  for (let piece = 0; piece < 50; piece++) await play()
  await expect.poll(() => samples.length).toBeGreaterThan(90_000)
  await unplug()
  await sound.ended
  // What is on its way just then goes with the microphone.
  expect(countOf(samples)).toBeGreaterThan(90_000)
  // 100 pieces are 48,000 frames. A block goes out once it has at least 4096, here after 9 pieces
  // (4320), which makes 12 blocks with the rest.
  expect(blocks.length).toBeLessThan(20)
})

test('what was heard until the end belongs to it, and nothing after that', async () => {
  const { play, sound, samples } = listen()
  await play()
  await sound.format
  for (let piece = 0; piece < 20; piece++) await play()
  await sleep(10)
  void sound.end()
  await sleep(10)
  for (let piece = 0; piece < 20; piece++) await play()
  await sound.ended
  // One piece, 20 more, and the first that reaches past the end: it is taken in before the reading
  // stops there.
  expect(countOf(samples)).toBe(22 * 480 * 2)
})

test('the last samples come also from an input that hangs, to a window that is busy', async () => {
  const { play, sound, samples } = listen()
  await play()
  await sound.format
  for (let piece = 0; piece < 20; piece++) void play()
  // What is heard in the very instant of the end may be its last piece.
  beBusy(2)
  const over = sound.end()
  beBusy(700)
  await over
  // The busy 700 ms outlast the first wait of 250 ms, so it takes the second wait to let in what
  // has queued up.
  expect(countOf(samples)).toBe(21 * 480 * 2)
})

test('an input of another rate is no part of the same recording', async () => {
  const { play, sound, samples } = listen()
  await play({ channels: 1 })
  await play({ channels: 1, sampleRate: 44_100 })
  await sound.ended
  expect(countOf(samples)).toBe(480)
})

test('of many inputs none is missed', async () => {
  const { play, unplug, sound, samples } = listen()
  await play({ channels: 4, frames: 2 })
  expect(await sound.format).toEqual({ sampleRate: 48_000, channels: 2 })
  await unplug()
  await sound.ended
  expect(samples).toEqual([0 + 2, 1 + 3, 4 + 6, 5 + 7])
})

test('an input that gives nothing is told', async () => {
  const { unplug, sound } = listen()
  // The reading ends without any sound, and that rejects `format` at once, not after the 10
  // seconds.
  await unplug()
  await expect(sound.format).rejects.toThrow('The microphone gives no sound.')
})
