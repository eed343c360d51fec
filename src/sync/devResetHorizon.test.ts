/*
 * Checks the moment of a reset from both ends: which earlier ops it drops from a list, and how
 * it's written to a file and read back. The filter gets plain milliseconds, or null for no reset,
 * which is also what the reader returns.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import type { SyncOp } from '../shared/syncOp.ts'
import { readDevResetHorizon, withoutSortingBefore, writeDevResetHorizon } from './devResetHorizon.ts'

const BEFORE = '2026-03-01T09:59:59.999Z'
const AT = '2026-03-01T10:00:00.000Z'

const op = (type: string, payload: SyncOp['payload'] = {}, timestamp = BEFORE): SyncOp => ({
  id: 'phone-1:1',
  deviceId: 'phone-1',
  seq: 1,
  timestamp,
  type,
  sourceId: 'phone:a',
  payload,
})

test('a new start forgets how the library was sorted, and nothing else', () => {
  // Age alone drops nothing: titles, notes, categories, deletions and unknown types stay although
  // they are older. The tag at exactly the reset's time stays too, as only what comes before it is
  // forgotten.
  const kept = [
    op('recording.created'),
    op('title.set'),
    op('note.set'),
    op('category.set'),
    op('state.set', { state: 'deleted' }),
    op('tag.add', { tag: 'Keepers' }, AT),
    op('mood.set'),
  ]
  const forgotten = [
    op('tag.add'),
    op('tag.remove'),
    op('reviewed.set'),
    op('rating.set'),
    op('state.set', { state: 'trashed' }),
    op('state.set'),
    op('state.resurrect'),
  ]
  const ops = [...forgotten, ...kept]
  expect(withoutSortingBefore(ops, Date.parse(AT))).toEqual(kept)
  expect(withoutSortingBefore(ops, null)).toEqual(ops)
})

test('the last reset counts, and a damaged file is none', () =>
  withTempFolder('pellucrane-test-', (folder) => {
    // The 'home' folder doesn't exist yet, so the first read finds no file and the first write has
    // to create the folder.
    const path = join(folder, 'home', 'horizon.json')
    expect(readDevResetHorizon(path)).toBeNull()
    writeDevResetHorizon(new Date(BEFORE), path)
    writeDevResetHorizon(new Date(AT), path)
    expect(readDevResetHorizon(path)).toBe(Date.parse(AT))
    // A date that can't be parsed, JSON that is cut off, and valid JSON that is no object.
    for (const text of ['{"at":"soon"}', '{"at":', '7']) {
      writeFileSync(path, text)
      expect(readDevResetHorizon(path), text).toBeNull()
    }
  }))
