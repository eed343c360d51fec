/*
 * Checks the rules by which `merge` settles what devices said of a recording, and that the outcome
 * hangs on the ops alone. The table turns short lists into ops, merges them and reads a few values
 * from the record for `phone:a`. The second test leaves the rules aside and compares serialized
 * bytes after seeded random ops were reversed, repeated and shuffled.
 */
import { expect, test } from 'vitest'
import { seededRandom } from '../../scripts/sample-library/random.ts'
import { opsOf, randomOps, type Said, shuffled } from '../../test/syncOps.ts'
import type { SyncOp } from '../shared/syncOp.ts'
import { serializeMergedRecording } from './librarySnapshot.ts'
import { merge, mergeSorted } from './merge.ts'
import { isVisibleMerged, type MergedRecording, presentTags } from './mergedRecording.ts'

function merged(said: readonly Said[]) {
  const record = merge(opsOf(said)).get('phone:a')
  if (!record) throw new Error('Nothing was said of it')
  return record
}

/**
 * `titleSource` is unknown so that a case can pass `User`, too. `writeRank` wants exactly `user`;
 * everything else ranks 0 and gives way to a later machine title.
 */
const title = (name: string, titleSource: unknown = 'local') => ({ title: name, titleSource })
const DELETED = { state: 'deleted' }

const titleOf = ({ title, titleSource }: MergedRecording) => [title.value, titleSource.value]
const noteOf = ({ note }: MergedRecording) => note.value
const stateOf = ({ state }: MergedRecording) => state.value
/**
 * Characters 11 to 15 of the ISO date are hour and minute: `2026-02-01T07:00:00.000Z` reads as
 * `07:00`.
 */
const factsOf = ({ hasCreated, recordedAt, createdByDeviceId, originalTitle }: MergedRecording) => [
  hasCreated,
  recordedAt?.slice(11, 16),
  createdByDeviceId,
  originalTitle,
]

const recordedAt = (time: string) => ({ recordedAt: `2026-02-01T${time}:00.000Z` })
/**
 * The revert at 09:30 drops only writes of rank 1 stamped before it, so `typed` goes. `first` and
 * `second` rank 0 and stay, and the later of them wins. A case adds `new` by the user at 09:45:
 * it's past the revert, and its rank beats `third` from 09:50.
 */
const withdrawnTitles: Said[] = [
  ['08:00', 'title.set', title('first')],
  ['08:30', 'title.set', title('second')],
  ['09:00', 'title.set', title('typed', 'user')],
  ['09:30', 'title.revert'],
]
/**
 * The revert at 10:05 falls into the deletion, so it doesn't count yet and `typed` stays. Once a
 * case adds a resurrect at 11:00, the same revert takes effect and leaves `machine`.
 */
const lateRevert: Said[] = [
  ['08:00', 'title.set', title('machine')],
  ['09:00', 'title.set', title('typed', 'user')],
  ['10:00', 'state.set', DELETED],
  ['10:05', 'title.revert'],
]

// Some names carry on the sentence of the row before. Times decide, not places in the list: the
// second row puts 10:00 before 09:00. Unusable values differ by field: a rating of `'8'` still
// counts as the latest write and clears the 7, while a tag of 7 adds nothing. `Keepers` and
// `keepers` share one key, so the removal at 10:01 takes away the tag from 10:00.
test.each<[string, Said[], (record: MergedRecording) => unknown, unknown]>([
  [
    'a typed title stays over a later one by a machine',
    [
      ['10:00', 'title.set', title('machine')],
      ['09:00', 'title.set', title('typed', 'user'), 'mac:1'],
    ],
    titleOf,
    ['typed', 'user'],
  ],
  [
    'of two typed titles the later stays',
    [
      ['10:00', 'title.set', title('later', 'user')],
      ['09:00', 'title.set', title('earlier', 'user'), 'mac:1'],
    ],
    titleOf,
    ['later', 'user'],
  ],
  [
    'only exactly "user" is the user',
    [
      ['09:00', 'title.set', title('odd', 'User')],
      ['10:00', 'title.set', title('machine')],
    ],
    titleOf,
    ['machine', 'local'],
  ],
  ['a withdrawn title leaves the last machine title', withdrawnTitles, titleOf, ['second', 'local']],
  [
    'a title typed after that counts again',
    [
      ...withdrawnTitles,
      ['09:45', 'title.set', title('new', 'user')],
      ['09:50', 'title.set', title('third')],
    ],
    titleOf,
    ['new', 'user'],
  ],
  ['a title is not withdrawn while the recording is deleted', lateRevert, titleOf, ['typed', 'user']],
  ['but is once it comes back', [...lateRevert, ['11:00', 'state.resurrect']], titleOf, ['machine', 'local']],
  [
    'words by the user stay over a later machine',
    [
      ['09:00', 'transcript.set', { text: 'typed', userEdited: true }],
      ['09:30', 'transcript.set', { text: 'odd', userEdited: 'true' }],
    ],
    ({ transcript }) => transcript.value?.text,
    'typed',
  ],
  [
    'a note for a deleted recording waits',
    [
      ['10:00', 'state.set', DELETED, 'mac:1'],
      ['10:05', 'note.set', { note: 'late' }],
    ],
    noteOf,
    '',
  ],
  [
    'until the recording comes back',
    [
      ['10:00', 'state.set', DELETED, 'mac:1'],
      ['10:05', 'note.set', { note: 'late' }],
      ['11:00', 'state.resurrect'],
    ],
    noteOf,
    'late',
  ],
  [
    'a second deletion hides only what came after it',
    [
      ['10:00', 'state.set', DELETED],
      ['10:30', 'note.set', { note: 'between' }],
      ['11:00', 'state.resurrect'],
      ['12:00', 'state.set', DELETED],
      ['12:30', 'note.set', { note: 'after' }],
    ],
    noteOf,
    'between',
  ],
  [
    'restoring does not undo a deletion',
    [
      ['10:00', 'state.set', DELETED],
      ['10:05', 'state.set', { state: 'active' }],
    ],
    stateOf,
    'deleted',
  ],
  [
    'a resurrect does',
    [
      ['10:00', 'state.set', DELETED],
      ['10:05', 'state.set', { state: 'trashed' }],
      ['10:06', 'state.resurrect'],
    ],
    stateOf,
    'active',
  ],
  [
    'a create that describes the recording repairs one that does not',
    [
      ['09:00', 'recording.created', { title: 'thin' }],
      ['12:00', 'recording.created', { ...recordedAt('07:00'), title: 'whole' }, 'mac:1'],
    ],
    factsOf,
    [true, '07:00', 'mac:1', 'whole'],
  ],
  [
    'of two such the first counts, also during a deletion',
    [
      ['08:00', 'state.set', DELETED],
      ['12:00', 'recording.created', recordedAt('06:00'), 'mac:1'],
      ['09:00', 'recording.created', recordedAt('07:00')],
    ],
    (record) => [...factsOf(record), isVisibleMerged(record)],
    [true, '07:00', 'phone:1', null, false],
  ],
  [
    'a source that is gone hides the recording, even while it is deleted',
    [
      ['09:00', 'recording.created'],
      ['10:00', 'state.set', DELETED],
      ['10:05', 'source.set', { available: false }],
      ['11:00', 'state.resurrect'],
    ],
    (record) => [record.state.value, isVisibleMerged(record)],
    ['active', false],
  ],
  [
    'tags are one whatever their case, as last written, in the order of the alphabet',
    [
      ['10:00', 'tag.add', { tag: 'Keepers' }],
      ['10:01', 'tag.remove', { tag: 'keepers' }],
      ['10:02', 'tag.add', { tag: 'rock' }],
      ['10:03', 'tag.add', { tag: 'Rock' }],
      ['10:04', 'tag.add', { tag: 'beta' }],
      ['10:05', 'tag.add', { tag: 'Alpha' }],
      ['10:06', 'tag.add', { tag: '__proto__' }],
      ['10:07', 'tag.add', { tag: 7 }],
    ],
    presentTags,
    ['__proto__', 'Alpha', 'beta', 'Rock'],
  ],
  [
    'a rating that is no number clears it',
    [
      ['10:00', 'rating.set', { rating: 7 }],
      ['10:01', 'rating.set', { rating: '8' }],
    ],
    ({ rating }) => [rating.value, rating.stamp?.seq],
    [null, 2],
  ],
  ['what nobody announced is no recording', [['10:00', 'mood.set']], isVisibleMerged, false],
])('%s', (_, said, read, expected) => {
  expect(read(merged(said))).toEqual(expected)
})

/**
 * Comparing text is stricter than `toEqual`, which ignores the order of keys. `mergeSorted` orders
 * the recordings by `sourceId`; otherwise the order in which they were first spoken of would show
 * here.
 */
const bytesOf = (ops: readonly SyncOp[]) => JSON.stringify(mergeSorted(ops).map(serializeMergedRecording))

test('three devices come to the same records to the byte, in whatever order and however often ops reach them', () => {
  for (let seed = 1; seed <= 60; seed++) {
    const random = seededRandom(seed, 0)
    // Seed 11 asks for twelve recordings, seed 12 for one: the fewer there are, the more ops
    // compete for the same fields.
    const ops = randomOps(random, { ops: 400, recordings: 1 + (seed % 12) })
    const expected = bytesOf(ops)
    expect(bytesOf(ops.toReversed()), `seed ${seed}`).toBe(expected)
    // About half of the ops come twice, with the same value under the same stamp, so it mustn't
    // matter which copy is kept.
    const doubled = [...ops, ...ops.filter(() => random() < 0.5)]
    for (let device = 0; device < 3; device++)
      expect(bytesOf(shuffled(random, doubled)), `seed ${seed}`).toBe(expected)
  }
})
