/*
 * Runs TakeUploader against a small in-memory server whose failures are scripted. `startUpload`
 * takes one plan entry per request and answers in order once the plan is used up. `sing` pushes
 * numbered samples, so a lost, doubled or misplaced one shows up when `held` is compared. The wait
 * between tries is replaced by one that returns at once, so retries cost no time.
 */
import { expect, test, vi } from 'vitest'
import type { TakeUploadAnswer } from '../../data/api/takes.ts'
import { TakeUploader } from './takeUploader.ts'

const FRAMES = 1000

/** A server that holds a take, and does with each request what the plan says; after that it's in order. */
function startUpload(...plan: ('lost answer' | 'down' | 'late' | TakeUploadAnswer)[]) {
  const held: number[] = []
  const sizes: number[] = []
  const onGone = vi.fn()
  const send = async (offset: number, body: Uint8Array<ArrayBuffer>): Promise<TakeUploadAnswer> => {
    sizes.push(body.length)
    const next = plan.shift()
    if (next === 'down') throw new Error('down')
    if (next === 'late') await Promise.resolve()
    else if (next && next !== 'lost answer') return next
    // Four bytes to a sample. A body is stored only if it starts exactly where the held take ends.
    // After a lost answer the same offset comes again, nothing is stored twice, and `written`
    // tells the uploader how far to move on.
    const end = held.length * 4
    if (offset === end) for (const sample of new Float32Array(body.buffer)) held.push(sample)
    if (next === 'lost answer') throw new Error('lost')
    return { kind: offset === end ? 'ok' : 'offset', written: held.length * 4 }
  }
  const uploader = new TakeUploader(send, onGone, async () => {})
  // A sample's value is also its place in the take. Float32 holds whole numbers exactly up to
  // 2^24, well above the 2,500,000 samples of the largest test.
  let sung = 0
  return {
    uploader,
    held,
    sizes,
    onGone,
    sing(blocks: number) {
      // As the audio thread does, one piece of memory is used for every block.
      const block = new Float32Array(FRAMES)
      for (let count = 0; count < blocks; count++) {
        for (const at of block.keys()) block[at] = sung++
        uploader.push(block)
      }
    },
  }
}

test('every sample arrives once and in order, whatever becomes of single requests', async () => {
  const { uploader, held, sizes, sing } = startUpload('late', 'lost answer', 'down', 'lost answer', 'down')
  for (let second = 0; second < 6; second++) {
    sing(3)
    // Lets the running request and its retry wait finish, so that the next three blocks meet the
    // next step of the plan.
    await new Promise((resolve) => setTimeout(resolve))
  }
  await uploader.flush()
  expect(held).toEqual(Array.from({ length: 18 * FRAMES }, (_, at) => at))
  expect([uploader.confirmedBytes, uploader.unconfirmedBytes]).toEqual([held.length * 4, 0])
  // What came during a request went together.
  expect(sizes.length).toBeLessThan(18)
})

test('no request is larger than the server takes', async () => {
  const { uploader, held, sizes, sing } = startUpload('down')
  // 2500 blocks are 10,000,000 bytes. The first request carries one block and fails; the flush
  // then sends 4,194,304 twice and 1,611,392 last.
  sing(2500)
  await uploader.flush()
  expect(held).toHaveLength(2500 * FRAMES)
  expect(Math.max(...sizes)).toBe(4 * 2 ** 20)
})

test.each<[string, TakeUploadAnswer, string]>([
  ['is no longer open', { kind: 'gone' }, 'gone'],
  ['holds less than it had confirmed', { kind: 'offset', written: 4 * FRAMES - 4 }, 'gone'],
  ['holds more than was ever sent', { kind: 'ok', written: 12 * FRAMES }, 'gone'],
  ['finds no room any more', { kind: 'refused', code: 'disk_full' }, 'disk_full'],
])('a take that %s gets nothing more', async (_, answer, end) => {
  const { uploader, sizes, onGone, sing } = startUpload('late', answer)
  sing(1)
  await uploader.flush()
  // The first block is confirmed, so this request starts at byte 4000. A `written` of 3996 gives
  // -4 and one of 48000 gives 44000 with 4000 pending; both are out of range and end the upload.
  sing(1)
  await uploader.flush()
  sing(1)
  expect(sizes).toHaveLength(2)
  expect(onGone.mock.calls).toEqual([[end]])
  expect([uploader.end, uploader.confirmedBytes, uploader.unconfirmedBytes]).toEqual([end, 4 * FRAMES, 0])
})

test('a server that stays away is given up after some tries, with all that it has not confirmed still told', async () => {
  const { uploader, sizes, sing } = startUpload(...Array<'down'>(20).fill('down'))
  sing(1)
  await uploader.flush()
  // The push makes the first try and the flush's first round joins it, so eight rounds come to
  // eight requests.
  expect(sizes.length).toBeLessThan(10)
  expect(uploader.unconfirmedBytes).toBe(4 * FRAMES)
})
