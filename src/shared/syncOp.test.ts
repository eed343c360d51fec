/*
 * Pins the rules by which ops are read and ordered: which times pass, what makes an op unreadable,
 * and which of two comes first. The helper makes a valid op, and the cases change one part of it
 * at a time or add to it.
 */
import { expect, test } from 'vitest'
import { compareStamps, isSyncTimestamp, parseSyncOp, type SyncOp, stampOf } from './syncOp.ts'

const op = (seq: number, change: Partial<SyncOp> = {}): SyncOp => ({
  id: `mac:a:${seq}`,
  deviceId: 'mac:a',
  seq,
  timestamp: '2026-03-01T10:00:00.000Z',
  type: 'note.set',
  sourceId: 'take:1',
  payload: { note: 'line one\nline two' },
  ...change,
})

// A time must come back unchanged when it's parsed and written again. 24:00 parses, but comes back
// as midnight of the next day. The year 12026 would come back the same, so the check for four
// digits is what refuses it.
test.each([
  ['2026-03-01T10:00:00.000Z', true],
  ['2024-02-29T23:59:59.999Z', true],
  ['0000-01-01T00:00:00.000Z', true],
  ['2026-03-01T10:00:00Z', false],
  ['2026-03-01T10:00:00.0Z', false],
  ['2026-03-01T10:00:00.0000Z', false],
  ['2026-03-01T10:00:00.000+00:00', false],
  ['2026-03-01 10:00:00.000Z', false],
  ['2026-02-30T10:00:00.000Z', false],
  ['2026-03-01T24:00:00.000Z', false],
  ['+012026-03-01T10:00:00.000Z', false],
  ['soon', false],
])('is %s a time both sides accept? %s', (text, valid) => {
  expect(isSyncTimestamp(text)).toBe(valid)
})

test('an op of a newer build passes with all its payload, without strange envelope keys', () => {
  const newer = op(1, { type: 'mood.set', payload: { mood: 'blue', recordedAt: null } })
  expect(parseSyncOp({ ...newer, colour: 'red' })).toEqual(newer)
})

test.each([
  [null, 'SyncOp must be an object'],
  [{ ...op(1), id: 7 }, 'SyncOp.id required'],
  [{ ...op(1), seq: '1' }, 'SyncOp.seq required'],
  [{ ...op(1), payload: null }, 'SyncOp.payload required'],
  [{ ...op(1), payload: [] }, 'SyncOp.payload required'],
  [op(1, { timestamp: '2026-03-01T10:00:00Z' }), 'Invalid SyncOp.timestamp: 2026-03-01T10:00:00Z'],
  [op(1, { payload: { recordedAt: 12 } }), 'Invalid SyncOp.payload.recordedAt: 12'],
  [op(1, { payload: { suggestedAt: 'now', editedAt: 1 } }), 'Invalid SyncOp.payload.suggestedAt: "now"'],
])('refuses %o', (raw, message) => {
  // An Error object makes the whole message count, where a string would also match a part. In the
  // last row both times are bad, and the one checked first is named.
  expect(() => parseSyncOp(raw)).toThrow(new Error(message))
})

test('ops are ordered by time, then device by code units, then number', () => {
  // By code units `B` comes before `a`, and `á` after both. Op 2 stands before 10 because numbers
  // aren't compared as text.
  const ordered = [
    op(9, { timestamp: '2026-03-01T09:59:59.999Z', deviceId: 'phone:z' }),
    op(12, { deviceId: 'mac:B' }),
    op(2, { deviceId: 'mac:a' }),
    op(10, { deviceId: 'mac:a' }),
    op(1, { deviceId: 'mac:á' }),
  ]
  const shuffled = ordered.toReversed().sort((a, b) => compareStamps(stampOf(a), stampOf(b)))
  expect(shuffled).toEqual(ordered)
})
