/*
 * Tests the log lines themselves and the files they go to, including what happens when a listener,
 * a folder or a standard stream fails. The logger keeps its file and its listener for the whole
 * module, so each test leaves them to afterEach to clear. Real files in temporary folders show the
 * turning over, and the standard streams are replaced by lists of lines.
 */
import {
  closeSync,
  existsSync,
  mkdirSync,
  openSync,
  readFileSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
  writeSync,
} from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import {
  emptyFullLog,
  logger,
  logToFile,
  redactUdid,
  setLogErrorListener,
  stopLoggingToFile,
} from './logger.ts'

const caught = (stream: 'stdout' | 'stderr') => {
  const lines: string[] = []
  // push answers the new length, so the comparison gives true, as a write that went well does.
  vi.spyOn(process[stream], 'write').mockImplementation((chunk) => lines.push(String(chunk)) > 0)
  return lines
}

afterEach(() => {
  vi.restoreAllMocks()
  stopLoggingToFile()
  setLogErrorListener(null)
})

test('the event comes last, and an error text never hides it', () => {
  const lines = caught('stderr')
  const told: unknown[] = []
  setLogErrorListener((event, fields) => {
    told.push(event, fields)
    // The error must not come out of logger.error, or the test would end here.
    throw new Error('listener')
  })
  logger.error('watch.process.failed', { sourceId: 'a', message: 'disk full', gone: undefined })
  const entry = JSON.parse(lines.join(''))
  // Compared as a list of pairs, because the order of keys matters here and toEqual ignores it in
  // objects. The first pair is the timestamp, checked below. The error text moves to `detail`,
  // which leaves `message` to the event.
  expect(Object.entries(entry).slice(1)).toEqual([
    ['level', 'error'],
    ['sourceId', 'a'],
    ['detail', 'disk full'],
    ['message', 'watch.process.failed'],
  ])
  expect(entry.timestamp).toMatch(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/)
  expect(told).toEqual(['watch.process.failed', { sourceId: 'a', message: 'disk full', gone: undefined }])
})

test('the log file is turned over past its size, at launch and while it is written to', () =>
  withTempFolder('pellucrane-test-', (home) => {
    caught('stdout')
    const folder = join(home, 'logs')
    const old = join(folder, 'app.1.log')
    const path = logToFile(folder, 100)
    expect(path).toBe(join(folder, 'app.log'))
    logger.info('first')
    expect(readFileSync(join(folder, 'app.log'), 'utf8')).toMatch(/^\{.*"message":"first"\}\n$/)

    // truncateSync also lengthens a file. At exactly 100 bytes the log stays; at 101 it's turned
    // over and replaces the older one.
    truncateSync(join(folder, 'app.log'), 100)
    logToFile(folder, 100)
    expect(existsSync(old)).toBe(false)
    truncateSync(join(folder, 'app.log'), 101)
    writeFileSync(old, 'older')
    logToFile(folder, 100)
    expect([statSync(old).size, statSync(join(folder, 'app.log')).size]).toEqual([101, 0])

    const events = (file: string) =>
      [...readFileSync(file, 'utf8').matchAll(/"message":"(\w+)"/g)].map(([, event]) => event)
    const fields = { title: 'Harbour Lights' }
    // Each line is a little under 100 bytes, so a file is past its limit after two. One and two
    // are turned over first, then three and four take their place, and five begins a new file.
    for (const event of ['one', 'two', 'three', 'four', 'five']) logger.info(event, fields)
    expect([events(old), events(join(folder, 'app.log'))]).toEqual([['three', 'four'], ['five']])
  }))

test('a full log that another program holds open is copied and goes on from its beginning', () =>
  withTempFolder('pellucrane-test-', (folder) => {
    const path = join(folder, 'watcher.out.log')
    const old = join(folder, 'watcher.out.1.log')
    // Append mode writes at the current end of the file, so once it's emptied the next write lands
    // at the beginning.
    const held = openSync(path, 'a')
    writeSync(held, 'first')
    emptyFullLog(path, 5)
    expect(existsSync(old)).toBe(false)
    writeSync(held, ' line')
    // The log now has 10 bytes against a limit of 5; before, with exactly 5, it was left alone.
    emptyFullLog(path, 5)
    writeSync(held, 'second')
    expect([old, path].map((file) => readFileSync(file, 'utf8'))).toEqual(['first line', 'second'])
    closeSync(held)
    // A log that doesn't exist must not make it throw.
    emptyFullLog(join(folder, 'gone.log'))
  }))

test('without a folder to write in, logging goes on', () =>
  withTempFolder('pellucrane-test-', (home) => {
    const lines = caught('stdout')
    writeFileSync(join(home, 'logs'), 'a file in the way')
    expect(logToFile(join(home, 'logs'))).toBeNull()

    const folder = join(home, 'gone')
    mkdirSync(folder)
    logToFile(folder)
    rmSync(folder, { recursive: true })
    logger.info('one')
    // The folder is back, yet `two` makes no file: after the failed write, logging goes to the
    // standard stream alone.
    mkdirSync(folder)
    logger.info('two')
    expect(lines).toHaveLength(2)
    expect(existsSync(join(folder, 'app.log'))).toBe(false)
  }))

test('a closed standard stream does not end the app', () => {
  for (const stream of [process.stdout, process.stderr]) {
    // An emitter throws an `error` event that has no listener, so both streams must have one.
    expect(() => stream.emit('error', new Error('write EPIPE'))).not.toThrow()
  }
})

test('device ids are shortened', () => {
  // Six characters or fewer are hidden whole; from seven on, the first six are shown.
  expect(['123456', '1234567'].map(redactUdid)).toEqual(['******', '123456…'])
})
