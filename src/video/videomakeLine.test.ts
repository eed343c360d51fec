/*
 * Pins how a line of the tool's output is read: fractions held within 0 and 1, the first usable
 * number winning, and null for a line that tells nothing known.
 */
import { expect, test } from 'vitest'
import { parseVideomakeLine } from './videomakeLine.ts'

test.each([
  ['{"progress":0.25}', { kind: 'progress', fraction: 0.25 }],
  ['{"progress":1.4}', { kind: 'progress', fraction: 1 }],
  ['{"progress":-1,"done":true}', { kind: 'progress', fraction: 0 }],
  ['{"progress":"half","duration":12.5}', { kind: 'duration', seconds: 12.5 }],
  ['{"tooLong":754.4}', { kind: 'too-long', seconds: 754.4 }],
  ['{"done":true}', { kind: 'done' }],
  ['{"done":1}', null],
  ['[true]', null],
  ['null', null],
  ['{"progress":', null],
])('%s', (line, event) => {
  expect(parseVideomakeLine(line)).toEqual(event)
})
