/*
 * Runs indexTag on real files whose change times are set by hand, so nothing has to wait for a
 * clock.
 */
import { utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { indexTag } from './libraryTag.ts'

test('where the clock of the disk knows only seconds, a change is trusted to show the next one after two', () =>
  withTempFolder('pellucrane-tag-', (folder) => {
    const path = join(folder, 'index.sqlite')
    writeFileSync(path, 'rows')
    utimesSync(path, 1000, 1000)
    // The file changed at 1,000,000 ms, a whole second, so the tick is 2000 ms. At 1,001,900 the
    // limit is 999,900, before the change; at 1,002,001 it's 1,000,001, past it.
    const tags = [1_000_900, 1_001_900, 1_002_001].map((now) => indexTag(path, now))
    expect(tags).toEqual([null, null, expect.any(String)])
  }))

test('the index is the same while somebody only reads it', () =>
  withTempFolder('pellucrane-tag-', (folder) => {
    const path = join(folder, 'index.sqlite')
    writeFileSync(path, 'rows')
    utimesSync(path, 1000, 1000)
    const before = indexTag(path)
    writeFileSync(`${path}-wal`, '')
    expect(indexTag(path)).toBe(before)
    writeFileSync(`${path}-wal`, 'a change')
    expect(indexTag(path)).not.toBe(before)
  }))
