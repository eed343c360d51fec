/*
 * Tests which logged failures become reports and how often, with a clock that the tests set
 * themselves, so that the hour and the day can be crossed exactly.
 */
import { expect, test, vi } from 'vitest'
import { createErrorForwarder, errorClassOf, ReportLimiter } from './errorForwarder.ts'

const HOUR = 3_600_000
/**
 * In UTC, since the limiter takes its day from toISOString.
 */
const midnight = Date.UTC(2026, 9, 31)

test('a named failure in the log becomes a report, once an hour and only with consent', () => {
  const capture = vi.fn()
  let now = midnight
  let agreed = false
  const forward = createErrorForwarder({
    consented: () => agreed,
    home: '/Users/ada',
    capture,
    now: () => now,
  })
  const fail = (event = 'watch.process.failed') =>
    forward(event, {
      sourceId: 'memo:1',
      durationMs: 1200,
      code: 'E1',
      message: 'SQLITE_BUSY: database is locked',
    })
  fail()
  agreed = true
  fail('take.save_failed')
  expect(capture).not.toHaveBeenCalled()
  // Same moment as the refused calls: this one gets through because a failure without consent used
  // up no allowance.
  fail()
  expect(capture).toHaveBeenCalledWith({
    message: 'watch.process.failed',
    level: 'error',
    fingerprint: ['watch.process.failed', 'SQLITE_BUSY'],
    tags: { event: 'watch.process.failed', 'error.class': 'SQLITE_BUSY' },
    extra: { durationMs: 1200, code: 'E1', detail: 'SQLITE_BUSY: database is locked' },
  })
  now += HOUR - 1
  fail()
  expect(capture).toHaveBeenCalledTimes(1)
  // Exactly one hour has passed, which is enough. The capture now throws, and the forwarder must
  // swallow that.
  now += 1
  capture.mockImplementation(() => {
    throw new Error('no client')
  })
  fail()
  expect(capture).toHaveBeenCalledTimes(2)
})

test('a day has room for so many reports; midnight makes new room, but not for what was just told', () => {
  // With room for two, a and b fill the day and c is refused. After midnight b was told only a
  // minute ago, while c was never counted and may go.
  const limiter = new ReportLimiter(2)
  const allowed = [
    ['a', -2],
    ['b', -1],
    ['c', -1],
    ['b', 0],
    ['c', 0],
  ] as const
  expect(allowed.map(([kind, minute]) => limiter.allow(kind, midnight + minute * 60_000))).toEqual([
    true,
    true,
    false,
    false,
    true,
  ])
})

test.each([
  ['TypeError: x is not a function', 'TypeError'],
  [' SQLITE_BUSY: locked', 'SQLITE_BUSY'],
  ['net.SocketException at once', 'net.SocketException'],
  ['Error: June', null],
  ['June is late', null],
  [undefined, null],
])('%s is of the kind %s', (text, kind) => {
  expect(errorClassOf(text)).toBe(kind)
})
