/*
 * Pins how stamps move on from the highest time given or seen. The clocks of a test share one file
 * in a temporary folder, each with a wall clock that stands still at a chosen second. A second
 * clock on the same path plays another process, so what it answers depends on what the first one
 * wrote there.
 */
import { readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { MonotonicClock } from './clock.ts'

/** Whatever the clock says it is. */
const NOW = Number.POSITIVE_INFINITY
const at = (seconds: string) => `2026-03-01T10:00:${seconds}Z`

const withClocks = (work: (clockAt: (now: string) => MonotonicClock, path: string) => void) =>
  withTempFolder('pellucrane-test-', (folder) => {
    const path = join(folder, 'cache', 'sync-clock.json')
    work((now) => new MonotonicClock({ filePath: path, now: () => Date.parse(now) + 0.4 }), path)
  })

test('what is stamped after an op was seen counts as later, however far ahead its device runs', () =>
  withClocks((clockAt) => {
    const clock = clockAt(at('00.000'))
    clock.observe(at('05.000'))
    clock.observe(at('03.000'))
    // Parses to NaN, which is greater than nothing, so the mark stays at 05.000.
    clock.observe('soon')
    expect(clock.stampsFor([NOW, NOW])).toEqual([at('05.001'), at('05.002')])
    // Another process goes on from there, also with a clock that was set back.
    expect(clockAt(at('00.000')).stampsFor([NOW])).toEqual([at('05.003')])
    // The wall clock is past the kept 05.003 now, so it wins over 05.004.
    expect(clockAt(at('09.000')).stampsFor([NOW])).toEqual([at('09.000')])
  }))

test('the ops of a scan are kept once, and old ones not at all', () =>
  withClocks((clockAt, path) => {
    const clock = clockAt(at('00.000'))
    clock.observe(at('04.000'))
    clock.persist()
    const written = statSync(path).mtimeMs
    // Lies below the mark, so `persist` finds nothing new and leaves the file's modification time
    // alone.
    clock.observe(at('01.000'))
    clock.persist()
    const next = clockAt(at('00.000'))
    next.observe(at('04.000'))
    next.persist()
    expect(statSync(path).mtimeMs).toBe(written)
    expect(JSON.parse(readFileSync(path, 'utf8'))).toEqual({ lastIssued: at('04.000') })
  }))

test('a file that tells no time is as good as none', () =>
  withClocks((clockAt, path) => {
    clockAt(at('00.000')).stampsFor([NOW])
    // Only a string under `lastIssued` that parses as a date counts; a number, null, cut-off JSON
    // or a list gives null.
    for (const text of ['{"lastIssued": 9e15}', '{"lastIssued": null}', '{"lastIss', '[]']) {
      writeFileSync(path, text)
      expect(clockAt(at('00.000')).highWaterMark(), text).toBeNull()
    }
  }))

test('a clock at the end of all time is not followed: no device could read what came after it', () =>
  withClocks((clockAt) => {
    const clock = clockAt(at('00.000'))
    clock.observe('9999-12-31T23:59:59.999Z')
    expect(clock.stampsFor([NOW])).toEqual([at('00.000')])
  }))
