/*
 * Checks which failed recordings selectSecondTries offers again, by the error's wording or by a
 * file changed since the failure.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { recordingOf } from '../../test/apiServer.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { selectSecondTries } from './secondTries.ts'

/**
 * Later than the change time of the file written below, so in these rows the message alone
 * decides.
 */
const LATER = '2999-01-01T00:00:00.000Z'

test.each([
  ['ffmpeg failed (1): /Volumes/Tapes/a.m4a: Permission denied', LATER, true],
  ['ENOSPC: no space left on device, mkdtemp', LATER, true],
  ['spawn /Applications/Pellucrane.app/Contents/Resources/bin/ffmpeg ENOENT', LATER, true],
  ['ffmpeg failed (1): moov atom not found', LATER, false],
  ['ffmpeg failed (1): moov atom not found', '2026-01-01T00:00:00.000Z', true],
])('"%s" at %s gives another chance: %s', (error, failedAt, expected) =>
  withTempFolder('pellucrane-second-', (folder) => {
    const resolvedBackupPath = join(folder, 'a.m4a')
    // Sets the change time to now, which is what lets the last row pass despite its message.
    writeFileSync(resolvedBackupPath, '')
    const library = [recordingOf('a', { resolvedBackupPath }), recordingOf('no sound')]
    // The first and last ids lead to no audio path, so they drop out even when the message
    // matches.
    const failures = ['no sound', 'a', 'not in the library'].map((sourceId) => ({
      sourceId,
      error,
      failedAt,
    }))
    expect(selectSecondTries(library, failures)).toEqual(expected ? ['a'] : [])
  }),
)
