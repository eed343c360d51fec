/*
 * Checks that a new name for a triage tag shows at once, and that late answers and failed saves
 * leave the right name standing. openSettings keeps every request open until the test settles it,
 * so that the test sets the order of the answers.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { StoredSettings, StoredTriageLabels } from '#shared/settings.ts'
import { followSettings } from './followSettings.ts'

afterEach(() => void vi.unstubAllGlobals())

/** Answers each request when its turn is called, with the names of the triage tags that the server then holds. */
function openSettings() {
  // One entry for each request, in the order of sending. Names answer it; null makes it fail like
  // a lost connection.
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
  let settings: StoredSettings = {}
  const following = followSettings((next) => {
    settings = next(settings)
  })
  return { ...following, turns, shownNames: () => settings.triageLabels }
}

test('a new name shows at once, then as the server keeps it; an earlier answer changes nothing', async () => {
  const { read, rename, turns, shownNames } = openSettings()
  const first = read()
  const keepers = rename('keepers', ' Gold ')
  const hold = rename('hold', 'x'.repeat(30))
  // No request is answered yet, so the names are the window's own: trimmed, but still 30 letters
  // long.
  expect(shownNames()).toEqual({ keepers: 'Gold', hold: 'x'.repeat(30) })
  // The newest request is answered first and counts, with 'hold' cut to 24 letters. The two older
  // answers come after it and must be dropped, or the empty one would wipe both names.
  turns[2]?.({ keepers: 'Gold', hold: 'x'.repeat(24) })
  turns[1]?.({ keepers: 'Gold' })
  turns[0]?.({})
  await Promise.all([first, keepers, hold])
  expect(shownNames()).toEqual({ keepers: 'Gold', hold: 'x'.repeat(24) })
})

test('a name that could not be saved gives way to what the server holds, if that can be read', async () => {
  const { rename, turns, shownNames } = openSettings()
  // In the first round the server's 'Old' replaces the unsaved name; in the second, reading fails
  // too and 'Gold' stays.
  for (const [held, seen] of [
    [{ keepers: 'Old' }, 'Old'],
    [null, 'Gold'],
  ] as const) {
    // Emptied in place, because the replaced fetch pushes to this very array.
    turns.length = 0
    const renamed = rename('keepers', 'Gold')
    turns[0]?.(null)
    await expect.poll(() => turns).toHaveLength(2)
    turns[1]?.(held)
    await renamed
    expect(shownNames()?.keepers).toBe(seen)
  }
})
