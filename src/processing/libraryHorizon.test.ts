/*
 * Checks the stored moment that parts the old library from new recordings, by writing the real
 * file under the workbench home and reading it back. The tests share that file, and the first one
 * expects that none exists yet, so it has to run before the other.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { builtAt } from '../app/buildInfo.ts'
import {
  correctLibraryHorizon,
  ensureLibraryHorizon,
  LIBRARY_HORIZON_PATH,
  readLibraryHorizon,
  writeLibraryHorizon,
} from './libraryHorizon.ts'

test('a profile keeps its horizon until setup is finished again; a damaged one is made anew', () => {
  const [first, second] = [new Date('2026-03-01T12:00:00.250Z'), new Date('2026-04-01T12:00:00Z')]
  expect(readLibraryHorizon()).toBeNull()
  ensureLibraryHorizon(first)
  ensureLibraryHorizon(second)
  // The second call found a readable horizon and left it alone, milliseconds included.
  expect(readFileSync(LIBRARY_HORIZON_PATH, 'utf8')).toBe('{"at":"2026-03-01T12:00:00.250Z"}\n')
  writeLibraryHorizon(second)
  expect(readLibraryHorizon()).toBe(second.getTime())
  // Empty, cut off, no date, no object, and a number in place of text: each must read as null, or
  // it wouldn't be replaced.
  for (const damaged of ['', '{"at":"202', '{"at":"soon"}', '[]', '{"at":5}']) {
    writeFileSync(LIBRARY_HORIZON_PATH, damaged)
    expect(readLibraryHorizon()).toBeNull()
    ensureLibraryHorizon(first)
    expect(readLibraryHorizon()).toBe(first.getTime())
  }
})

const DAY_MS = 86_400_000

// Horizon, clock and result are in days from the build. A clock at -1 is before the build, so the
// horizon stays at 2000.
test.each([
  ['ahead of a clock that was put right', 2000, 1, 1],
  ['ahead of a clock that is behind the app itself', 2000, -1, 2000],
  ['past', 1, 2, 1],
])('a horizon that lies %s', (_, horizon, now, corrected) => {
  const at = (days: number) => new Date(Math.trunc(builtAt()) + days * DAY_MS)
  writeLibraryHorizon(at(horizon))
  correctLibraryHorizon(at(now))
  expect(readLibraryHorizon()).toBe(at(corrected).getTime())
})
