/*
 * Merges what is still readable of one recording's log, lets `keepKnown` fill it up from an
 * earlier merge, and compares the facts that come out. A value known from before stands only if it
 * ranks higher and the op behind it is missing from the readable ones. Both halves of that rule
 * are covered: ops that vanished, and ops that are there but were overruled.
 */
import { expect, test } from 'vitest'
import { opsOf, type Said } from '../../test/syncOps.ts'
import { keepKnown } from './keepKnown.ts'
import { merge } from './merge.ts'
import { isVisibleMerged, type MergedRecording, presentTags } from './merged.ts'

const factsOf = (record: MergedRecording) => [
  isVisibleMerged(record),
  record.recordedAt,
  record.originalTitle,
  record.title.value,
  record.note.value,
  presentTags(record),
]

const RECORDED_AT = '2026-02-01T07:00:00.000Z'
const LOG: Said[] = [
  ['08:00', 'recording.created', { title: 'thin' }],
  ['08:10', 'note.set', { note: 'earlier' }],
  ['08:20', 'title.set', { title: 'machine', titleSource: 'local' }],
  ['08:30', 'tag.add', { tag: 'rock' }],
  ['09:00', 'recording.created', { title: 'whole', recordedAt: RECORDED_AT }],
  ['09:10', 'note.set', { note: 'later' }],
  ['09:20', 'title.set', { title: 'typed', titleSource: 'user' }],
  ['09:30', 'tag.remove', { tag: 'Rock' }],
  ['10:00', 'note.set', { note: 'new' }],
  ['10:10', 'tag.add', { tag: 'demo' }],
]
const ops = opsOf(LOG)
/**
 * The first eight entries, up to the `tag.remove` at 09:30, were known; the note and tag from
 * 10:00 on are news.
 */
const known = merge(ops.slice(0, 8))

test.each([
  ['the end of a log', ops.slice(0, 4), [true, RECORDED_AT, 'whole', 'typed', 'later', []]],
  ['its beginning', ops.slice(4, 8), [true, RECORDED_AT, 'whole', 'typed', 'later', []]],
  ['all of it', [], [true, RECORDED_AT, 'whole', 'typed', 'later', []]],
  [
    'its middle',
    [...ops.slice(0, 4), ...ops.slice(8)],
    [true, RECORDED_AT, 'whole', 'typed', 'new', ['demo']],
  ],
])('while iCloud has taken back %s, what was known stands, and news count', (_, readable, expected) => {
  const record = keepKnown(merge(readable), known, readable).get('phone:a')
  expect(record && factsOf(record)).toEqual(expected)
})

test('what can be read and no longer counts does not stand', () => {
  // The typed title outranks the machine's, but its op is among those read, so the revert at 09:40
  // takes effect.
  const reverted = opsOf([
    ...LOG.slice(0, 8),
    ['09:40', 'title.revert'],
    ['09:50', 'state.set', { state: 'trashed' }],
  ])
  const record = keepKnown(merge(reverted), known, reverted).get('phone:a')
  expect([record?.title.value, record?.state.value]).toEqual(['machine', 'trashed'])
})
