import { rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import { registerTake } from '../database/takes.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { markTrashedTakesDeleted } from './deletedTakes.ts'

// A listing that misses all audio, as one of a large folder can miss a file that is renamed while it's read.
vi.mock('../filesystem/namesIn.ts', async (load) => {
  const { namesIn } = await load<typeof import('../filesystem/namesIn.ts')>()
  return { namesIn: (folder: string) => namesIn(folder)?.filter((name) => name.endsWith('.json')) }
})

let folder: string

beforeEach(() => {
  folder = makeTempFolder('pellucrane-deleted-')
  onTestFinished(() => removeFolder(folder))
})

test.each([
  ['encoded', () => writeFileSync(join(folder, 'take-0a.m4a'), 'audio')],
  ['still a WAV', () => writeFileSync(join(folder, 'take-0a.wav'), 'audio')],
  ['not to be looked at just now', () => symlinkSync('take-0a.m4a', join(folder, 'take-0a.m4a'))],
])('a take that the listing missed and that is %s is not deleted', (_, put) => {
  const index = openTestIndex()
  registerTake(index, {
    sourceId: 'take:0a',
    recordedFromSourceId: 'memo-1',
    recordedAt: '2026-10-22T10:00:00.000Z',
  })
  writeFileSync(join(folder, 'take-0a.meta.json'), '{}')
  put()
  expect(markTrashedTakesDeleted(index, folder)).toEqual([])
  for (const ending of ['m4a', 'wav']) rmSync(join(folder, `take-0a.${ending}`), { force: true })
  expect(markTrashedTakesDeleted(index, folder)).toEqual(['take:0a'])
})
