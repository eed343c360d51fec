/*
 * Checks which id each failure text is reduced to, and that the order of the patterns decides
 * where several fit.
 */
import { expect, test } from 'vitest'
import { modelErrorCode } from './modelErrorCode.ts'

// The text with `400 of 1000 bytes` would give `http_400` if the patterns weren't tried before the
// status.
test.each([
  [Object.assign(new Error('write failed'), { code: 'ENOSPC' }), 'disk_full'],
  [new Error('This operation was aborted'), 'cancelled'],
  [new Error('The checksum was wrong after a time out'), 'checksum'],
  [new Error('connect ECONNREFUSED 127.0.0.1:9'), 'network'],
  [new Error('Timed out'), 'network'],
  [new Error('http://127.0.0.1:9/a → the network connection stopped at 400 of 1000 bytes'), 'network'],
  [new Error('Failed to download model "small": http://127.0.0.1:40400/a → HTTP 503'), 'http_503'],
  [new Error("EACCES: permission denied, open '/Users/ada/models/small.bin'"), 'other'],
  ['no space left', 'disk_full'],
])('%s', (error, code) => {
  expect(modelErrorCode(error)).toBe(code)
})
