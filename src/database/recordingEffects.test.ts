/*
 * Checks, by writing to an index and listing it again, which settings are stored, what a later
 * write may change, and that unreadable rows are left out. Each test opens its own index.
 */
import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import { listRecordingEffects, writeRecordingEffects } from './recordingEffects.ts'

/** Settings whose compact JSON is so many UTF-16 units long; each "🎸" counts as two. */
const settingsOfLength = (length: number) => ({ a: `🎸${'x'.repeat(length - '{"a":"🎸"}'.length)}` })

test('stores settings, removes with null and passes over what is no settings object', () => {
  const index = openTestIndex()
  writeRecordingEffects(index, { gone: { masterDb: 1 }, kept: { masterDb: 2 } })
  // One unit over the limit of 16 * 1024 = 16,384 leaves the old settings of `kept` standing,
  // while exactly the limit is stored for `full`. Counted in UTF-8 bytes, `full` would come to
  // 16,386, as "🎸" takes four, and be refused.
  writeRecordingEffects(index, {
    new: { masterDb: 3 },
    gone: null,
    kept: settingsOfLength(16_385),
    full: settingsOfLength(16_384),
    list: [],
    text: 'loud',
    '': { masterDb: 4 },
  })
  expect(listRecordingEffects(index)).toEqual({
    new: { masterDb: 3 },
    kept: { masterDb: 2 },
    full: settingsOfLength(16_384),
  })
})

test('with onlyMissing nothing stored changes', () => {
  const index = openTestIndex()
  writeRecordingEffects(index, { a: { masterDb: 1 }, b: { masterDb: 1 } })
  writeRecordingEffects(index, { a: { masterDb: 2 }, b: null, c: { masterDb: 2 } }, { onlyMissing: true })
  expect(listRecordingEffects(index)).toEqual({
    a: { masterDb: 1 },
    b: { masterDb: 1 },
    c: { masterDb: 2 },
  })
})

test('a damaged row hides no other', () => {
  const index = openTestIndex()
  writeRecordingEffects(index, { a: { masterDb: 1 }, b: {}, c: {} })
  const damage = index.prepare('UPDATE recording_effects SET settings_json = ? WHERE source_id = ?')
  // Valid JSON, but no object; the next one is cut off in the middle.
  damage.run('[1]', 'b')
  damage.run('{"masterDb":', 'c')
  expect(listRecordingEffects(index)).toEqual({ a: { masterDb: 1 } })
})
