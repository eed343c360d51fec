/*
 * Writes ops to text and reads them back, whole, cut short or with a bad line among them. The
 * helper's note holds a line break, which JSON escapes, so it can't split an op in two.
 */
import { expect, test } from 'vitest'
import { parseChunk, readChunk, serializeChunk } from './syncChunk.ts'
import type { SyncOp } from './syncOp.ts'

const op = (seq: number, timestamp = '2026-03-01T10:00:00.000Z'): SyncOp => ({
  id: `mac:a:${seq}`,
  deviceId: 'mac:a',
  seq,
  timestamp,
  type: 'note.set',
  sourceId: 'take:1',
  payload: { note: 'line one\nline two' },
})

test('a chunk reads back as it was written, one op to a line', () => {
  const ops = [op(1), op(2)]
  const text = serializeChunk(ops)
  expect(text.match(/\n/g)).toHaveLength(2)
  expect(parseChunk(text)).toEqual({ ops, trailingPartial: false })
  // Blank lines, indents and carriage returns are trimmed away before the JSON is read.
  expect(parseChunk(`\n ${text.replaceAll('\n', '\r\n')}\n`)).toEqual({ ops, trailingPartial: false })
  expect(parseChunk('')).toEqual({ ops: [], trailingPartial: false })
})

test('a chunk whose end has not arrived says so and keeps every whole op', () => {
  const ops = [op(1), op(2)]
  const text = serializeChunk(ops)
  // Without its line break the last op is still whole JSON, so it counts, though the end is
  // reported missing.
  expect(parseChunk(text.slice(0, -1))).toEqual({ ops, trailingPartial: true })
  // Nine characters less cut into the note, and the broken line is dropped without an error.
  expect(parseChunk(text.slice(0, -9))).toEqual({ ops: [ops[0]], trailingPartial: true })
})

test('a bad line inside a chunk stops the strict reader; the other one names it and goes on', () => {
  const text = serializeChunk([op(1), op(2, 'noon'), op(3)])
  expect(() => parseChunk(text)).toThrow('Invalid SyncOp.timestamp: noon')
  expect(readChunk(text)).toEqual({
    ops: [op(1), op(3)],
    refused: ['Invalid SyncOp.timestamp: noon'],
    trailingPartial: false,
  })
  // A last line that ended is whole, so it can't be excused as still arriving.
  expect(() => parseChunk(`${serializeChunk([op(1)])}{"id"\n`)).toThrow()
})
