/*
 * Checks the queue of createAutosave with writes whose end the test decides: what is skipped, what
 * waits, and what a failure leaves behind.
 */
import { expect, test, vi } from 'vitest'
import { createAutosave } from './autosave.ts'

test('one value is written after the other, and none that is already saved', async () => {
  let answer = () => {}
  const write = vi.fn(
    () =>
      new Promise<void>((resolve) => {
        // Holds the resolver of the latest write, so each `answer()` below must wait until the
        // poll has seen that write begin.
        answer = resolve
      }),
  )
  const { save } = createAutosave<string>(write, String, 'a')
  // The first 'a' equals the initial value and is skipped, as is the second 'b'. The last 'a' is
  // written, since 'b' is the saved key by then.
  const all = Promise.all(['a', 'b', 'b', 'a'].map(save))
  await expect.poll(() => write.mock.calls).toEqual([['b']])
  answer()
  await expect.poll(() => write.mock.calls).toEqual([['b'], ['a']])
  answer()
  await all
})

test('a value that could not be saved is written again, and holds up none that follows', async () => {
  const write = vi.fn(async () => {})
  write.mockRejectedValueOnce(new Error('No'))
  const { save } = createAutosave<string>(write, String)
  // Both are queued before the first fails. The failure leaves the saved key unset, so the same
  // value isn't taken for saved.
  const [first, second] = [save('a'), save('a')]
  await expect(first).rejects.toThrow('No')
  await second
  expect(write).toHaveBeenCalledTimes(2)
})
