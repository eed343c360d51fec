/*
 * Makes sync ops for tests, either from short tuples written by hand or drawn at random from a
 * table of kinds. Both ways build an op's id from its device and number. All chance comes from the
 * function that the caller hands in, so the same sequence of numbers gives the same ops again.
 * Their order can then be mixed, to try the same ops as they might arrive elsewhere.
 */
import { pick, type Random } from '../scripts/sample-library/random.ts'
import { formatSyncTimestamp, type SyncOp } from '../src/shared/syncOp.ts'

/**
 * Two of them differ in more than case on purpose of order: by character code mac:B sorts before
 * mac:a, without regard to case after it.
 */
const DEVICES = ['phone:b', 'mac:a', 'mac:B']
const START = Date.parse('2026-03-01T10:00:00.000Z')
const TIME = formatSyncTimestamp(new Date(START))

const text = (random: Random) => `words ${Math.floor(random() * 1000)}`

/**
 * The payload is a function, so each op draws its own values and no two ops share one object.
 */
type Kind = [type: string, payload: (random: Random) => Record<string, unknown>]

/** Everything a device may say, the rare as often as the common; some of it of the wrong kind. */
const KINDS: Kind[] = [
  [
    'recording.created',
    (random) => ({ recordedAt: pick(random, [null, TIME]), title: text(random), fileSizeBytes: random() }),
  ],
  [
    'title.set',
    (random) => ({ title: text(random), titleSource: pick(random, ['user', 'local', 'User', null, 7]) }),
  ],
  ['title.revert', () => ({})],
  [
    'transcript.set',
    (random) => ({ text: text(random), segments: [], userEdited: pick(random, [true, false, 'true']) }),
  ],
  ['transcript.revert', () => ({})],
  ['category.set', (random) => ({ category: pick(random, ['Song', 'Riff', null]) })],
  ['analysis.set', (random) => ({ contentStyle: pick(random, ['Sung', null]), confidence: random() })],
  ['tag.add', (random) => ({ tag: pick(random, ['rock', 'Rock', 'Keepers', '__proto__', '']) })],
  ['tag.remove', (random) => ({ tag: pick(random, ['ROCK', 'keepers', '__proto__', null]) })],
  ['rating.set', (random) => ({ rating: pick(random, [3, 7, null, '7']) })],
  ['note.set', (random) => ({ note: text(random) })],
  ['reviewed.set', (random) => ({ reviewed: pick(random, [true, false]) })],
  ['state.set', (random) => ({ state: pick(random, ['active', 'trashed', 'deleted', 'deleted', null]) })],
  ['state.resurrect', () => ({})],
  ['source.set', (random) => ({ available: pick(random, [true, false, null]) })],
  ['mood.set', (random) => ({ mood: text(random) })],
]

/**
 * The time is hours and minutes, such as 10:05, as the seconds and the zone are added below.
 * Numbers run through the whole list and not per device: a second entry from another device gets
 * seq 2.
 */
export type Said = [time: string, type: string, payload?: Record<string, unknown>, deviceId?: string]

/** What devices said of one recording in the course of a day. */
export const opsOf = (said: readonly Said[]): SyncOp[] =>
  said.map(([time, type, payload = {}, deviceId = 'phone:1'], at) => ({
    id: `${deviceId}:${at + 1}`,
    deviceId,
    seq: at + 1,
    timestamp: `2026-03-01T${time}:00.000Z`,
    type,
    sourceId: 'phone:a',
    payload,
  }))

/** The logs of three devices that work on the same recordings, often in the same millisecond. */
export function randomOps(random: Random, { ops, recordings }: { ops: number; recordings: number }) {
  // The last number given to each device, so that each log counts 1, 2, 3 without a gap however
  // the devices take turns.
  const seqs = new Map<string, number>()
  return Array.from({ length: ops }, (_, at): SyncOp => {
    const deviceId = pick(random, DEVICES)
    const seq = (seqs.get(deviceId) ?? 0) + 1
    seqs.set(deviceId, seq)
    const [type, payload] = pick(random, KINDS)
    // Three ops in a row share a millisecond: 0 to 2 fall on the start, 3 to 5 one later. Time
    // alone can't order them.
    return {
      id: `${deviceId}:${seq}`,
      deviceId,
      seq,
      timestamp: formatSyncTimestamp(new Date(START + Math.floor(at / 3))),
      type,
      sourceId: `phone:${Math.floor(random() * recordings)}`,
      payload: payload(random),
    }
  })
}

/**
 * Draws one key per item before sorting, so that comparisons stay consistent, and leaves the given
 * array as it was.
 */
export function shuffled<T>(random: Random, items: readonly T[]) {
  return items
    .map((item) => ({ item, at: random() }))
    .sort((a, b) => a.at - b.at)
    .map(({ item }) => item)
}
