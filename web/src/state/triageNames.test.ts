/*
 * Checks which names are shown while requests are under way. `openNames` replaces `fetch` and puts
 * the answer function of each request into `turns`, in the order of asking, so that a test picks
 * the order of the answers and lets some fail with null.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { StoredTriageLabels } from '#shared/settings.ts'
import { triageNames } from './triageNames.ts'

afterEach(() => void vi.unstubAllGlobals())

/** Answers each request when its turn is called, with the names the server then holds. */
function openNames() {
  const turns: ((names: StoredTriageLabels | null) => void)[] = []
  vi.stubGlobal(
    'fetch',
    () =>
      new Promise<Response>((answer, fail) => {
        turns.push((triageLabels) =>
          triageLabels ? answer(Response.json({ stored: { triageLabels } })) : fail(new TypeError('gone')),
        )
      }),
  )
  const shown = { names: undefined as StoredTriageLabels | undefined }
  const names = triageNames((next) => {
    shown.names = next(shown.names)
  })
  return { ...names, turns, shown }
}

test('a new name shows at once, then as the server keeps it; an earlier answer changes nothing', async () => {
  const { read, rename, turns, shown } = openNames()
  const first = read()
  const keepers = rename('keepers', ' Gold ')
  const hold = rename('hold', 'x'.repeat(30))
  expect(shown.names).toEqual({ keepers: 'Gold', hold: 'x'.repeat(30) })
  // Answered newest first: only the third request is still the latest, so its name of 24 letters
  // stays and the two older answers are dropped.
  turns[2]?.({ keepers: 'Gold', hold: 'x'.repeat(24) })
  turns[1]?.({ keepers: 'Gold' })
  turns[0]?.({})
  await Promise.all([first, keepers, hold])
  expect(shown.names).toEqual({ keepers: 'Gold', hold: 'x'.repeat(24) })
})

test('a name that could not be saved gives way to what the server holds, if that can be read', async () => {
  const { rename, turns, shown } = openNames()
  for (const [held, seen] of [
    [{ keepers: 'Old' }, 'Old'],
    [null, 'Gold'],
  ] as const) {
    // Emptied in place, because the stubbed `fetch` goes on pushing into this very array.
    turns.length = 0
    const renamed = rename('keepers', 'Gold')
    turns[0]?.(null)
    // The read goes out only after the failed save was caught, which takes a few microtasks.
    await expect.poll(() => turns).toHaveLength(2)
    turns[1]?.(held)
    await renamed
    expect(shown.names?.keepers).toBe(seen)
  }
})
