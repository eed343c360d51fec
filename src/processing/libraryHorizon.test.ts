import { readFileSync, writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import {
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
  expect(readFileSync(LIBRARY_HORIZON_PATH, 'utf8')).toBe('{"at":"2026-03-01T12:00:00.250Z"}\n')
  writeLibraryHorizon(second)
  expect(readLibraryHorizon()).toBe(second.getTime())
  for (const damaged of ['', '{"at":"202', '{"at":"soon"}', '[]', '{"at":5}']) {
    writeFileSync(LIBRARY_HORIZON_PATH, damaged)
    expect(readLibraryHorizon()).toBeNull()
    ensureLibraryHorizon(first)
    expect(readLibraryHorizon()).toBe(first.getTime())
  }
})
