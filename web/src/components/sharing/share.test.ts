/*
 * The encoded name wins over the plain one; without either, the upload's own name gets the ending
 * .m4a.
 */
import { expect, test } from 'vitest'
import { sentName } from './share.ts'

test.each([
  [`attachment; filename="Night drive.m4a"`, 'Night drive.m4a'],
  [`attachment; filename="_.m4a"; filename*=UTF-8''%E5%A4%9C%20%26%20%C3%9C.m4a`, '夜 & Ü.m4a'],
  [null, 'Take 2.m4a'],
])('what comes with “%s” is saved as “%s”', (disposition, name) => {
  expect(sentName(disposition, 'Take 2.WAV')).toBe(name)
})
