/*
 * Checks which recordings wait for work and in what order, and which of them lie past the library
 * horizon. Both tests compare ids in sequence, so a changed order fails as much as a missing take.
 */
import { expect, test } from 'vitest'
import { recordingOf } from '../../test/apiServer.ts'
import { pastLibraryHorizon, selectPendingRecordings } from './pendingRecordings.ts'

const audio = { resolvedBackupPath: '/nowhere/a.m4a' }
const idsOf = (recordings: readonly { sourceId: string }[]) => recordings.map(({ sourceId }) => sourceId)

/**
 * The sets overlap on purpose: an id in two of them shows which rule wins. One request names a
 * recording that the library doesn't have.
 */
const PROGRESS = {
  attempted: new Set(['tried', 'tried again', 'failed for others', 'failed long ago']),
  deleted: new Set(['deleted', 'deleted and asked for']),
  awaitingTitle: new Set(['untitled', 'untitled and asked for']),
  requested: [
    'new and asked for',
    'untitled and asked for',
    'deleted and asked for',
    'tried again',
    'unknown',
  ],
  secondTries: ['failed long ago', 'failed for others', 'tried again', 'deleted'],
}

test('what waits is what was never tried, before it what somebody waits for, and after it what may now come out', () => {
  const library = [
    recordingOf('without sound'),
    recordingOf('new', audio),
    ...[...PROGRESS.attempted, ...PROGRESS.deleted, ...PROGRESS.awaitingTitle].map((id) =>
      recordingOf(id, audio),
    ),
    recordingOf('rec:another-mac', { ...audio, deviceId: 'sync-container' }),
    recordingOf('rec:here', { ...audio, deviceId: 'takes' }),
    recordingOf('phone:1', audio),
    recordingOf('new and asked for', audio),
  ]
  // Requests lead in their own order, though the first of them is last in the library. A request
  // brings back an attempted take, but neither a deleted one nor one that only awaits its title.
  // The take that is both requested and due for a second try appears once, at the earlier place.
  // Second tries follow their own list, not the library.
  expect(idsOf(selectPendingRecordings(library, PROGRESS))).toEqual([
    'new and asked for',
    'tried again',
    'new',
    'rec:here',
    'phone:1',
    'failed long ago',
    'failed for others',
  ])
})

test('the library from before setup waits for the user, except for what was made or asked for', () => {
  const at = Date.parse('2026-03-01T12:00:00Z')
  const recordedAt = (ms: number) => new Date(ms).toISOString()
  const library = [
    recordingOf('then', { recordedAt: recordedAt(at) }),
    recordingOf('before', { recordedAt: recordedAt(at - 1) }),
    recordingOf('asked for', { recordedAt: recordedAt(at - 1) }),
    recordingOf('take:1', { recordedAt: recordedAt(at - 1) }),
    recordingOf('snip:1', { recordedAt: null }),
    recordingOf('some day', { recordedAt: null }),
    recordingOf('no day', { recordedAt: 'yesterday' }),
  ]
  // A take recorded at the very moment of the horizon counts as new, one a millisecond earlier
  // doesn't. Ids with the prefixes of takes and snips pass whatever their date; others with no
  // date or an unreadable one wait.
  expect(idsOf(pastLibraryHorizon(library, at, ['asked for']))).toEqual([
    'then',
    'asked for',
    'take:1',
    'snip:1',
  ])
  // Without a horizon nothing is held back.
  expect(pastLibraryHorizon(library, null, [])).toEqual(library)
})
