/*
 * Runs syncProgressWords through a table of pass states and compares label, detail and fraction
 * together. Each row gives only the fields in which it differs from a state with nothing counted,
 * so it shows what its result depends on.
 */
import { expect, test } from 'vitest'
import type { PassProgressState } from '#shared/containerSync.ts'
import { syncProgressWords } from './syncProgressWords.ts'

const MB = 1024 ** 2
const NOTHING_COUNTED: PassProgressState = {
  trigger: 'manual',
  startedAt: '',
  phase: 'starting',
  filesDone: 0,
  filesTotal: 0,
  bytesDone: 0,
  bytesTotal: 0,
  recordings: null,
}

const READING = 'Reading iPhone sync log'
const COPYING = 'Copying recordings from iCloud'

// The last row has both counts, and the bytes decide: 3 of 10 recordings would be 0.3, but 5 of 20
// MB makes 0.25.
test.each<[Partial<PassProgressState>, string, string | null, number | null]>([
  [{ phase: 'reading' }, READING, null, null],
  [{ phase: 'reading', filesDone: 1, filesTotal: 4 }, READING, '1 of 4 files', 0.25],
  [{ phase: 'writing' }, 'Updating library', null, null],
  [{ phase: 'writing', recordings: 1 }, 'Updating library', '1 recording', null],
  [{ phase: 'copying' }, COPYING, null, null],
  [{ phase: 'copying', filesDone: 3, filesTotal: 10 }, COPYING, '3 of 10 recordings', 0.3],
  [
    { phase: 'copying', filesDone: 3, filesTotal: 10, bytesDone: 5 * MB, bytesTotal: 20 * MB },
    COPYING,
    '3 of 10 recordings · 5.0 MB of 20.0 MB',
    0.25,
  ],
])('a pass that is %o says so', (progress, label, detail, fraction) => {
  expect(syncProgressWords({ ...NOTHING_COUNTED, ...progress })).toEqual({ label, detail, fraction })
})
