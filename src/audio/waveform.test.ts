/*
 * Checks when ensureWaveform answers from the database and when it decodes the recording again.
 * Most tests put a row into a fresh test index, change one thing about the row or the request, and
 * compare the answer with what is stored afterwards. One short tone, made before the tests, serves
 * wherever sound has to be decoded.
 */
import { join } from 'node:path'
import type { Database } from 'better-sqlite3'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { countFfmpegs } from '../../test/countFfmpegs.ts'
import { openTestIndex } from '../../test/testIndex.ts'
import { getWaveform, upsertWaveform } from '../database/waveforms.ts'
import { type WithIndex, withIndex } from '../database/withIndex.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { ffmpegBin } from '../runtime/binaries.ts'
import { runChild } from '../runtime/runChild.ts'
import { ensureWaveform } from './waveform.ts'

const folder = makeTempFolder('pellucrane-waveform-')
const audioPath = join(folder, 'tone.m4a')
afterAll(() => removeFolder(folder))
beforeAll(() =>
  runChild(ffmpegBin(), ['-v', 'error', '-f', 'lavfi', '-i', 'sine=d=1', '-c:a', 'aac', audioPath]),
)

/**
 * Hands the same open database to every call, so that a test can prepare rows and look at them
 * afterwards.
 */
const lend =
  (index: Database): WithIndex =>
  (work) =>
    work(index)

const request = { sourceId: 'memo-1', audioPath, durationSeconds: 1 }
/**
 * Version and duration agree with the request, so this row is valid until a test changes it. Its
 * two buckets tell it apart from a new envelope, which has 512.
 */
const stored = {
  sourceId: 'memo-1',
  peaksJson: '[0.5,1]',
  rmsJson: '[0.1,0.2]',
  maxAmplitude: 0.75,
  resolution: 2,
  durationSeconds: 1,
  version: 'peaks-v1',
}

test.each([
  ['as it is', {}, [0.1, 0.2]],
  ['without its mean loudness', { rmsJson: null }, []],
])('a stored envelope is answered %s', async (_, change, rms) => {
  const db = openTestIndex()
  upsertWaveform(db, { ...stored, ...change })
  const computedAt = getWaveform(db, 'memo-1')?.computedAt
  const envelope = { peaks: [0.5, 1], rms, maxAmplitude: 0.75, resolution: 2, computedAt }
  // The path leads nowhere, so the answer can only come from the row: decoding would fail.
  expect(await ensureWaveform(lend(db), { ...request, audioPath: '/gone.m4a' })).toEqual(envelope)
})

// The first four rows each fail a check of the stored envelope. The last is valid, and only force
// passes it over.
test.each([
  ['made in another way', { version: 'peaks-v0' }, false],
  ['without buckets', { peaksJson: '[]' }, false],
  ['that cannot be read', { peaksJson: '[0.5,' }, false],
  ['from before its recording was trimmed', { durationSeconds: 3 }, false],
  ['of audio that changed', {}, true],
])('a stored envelope %s is replaced', async (_, change, force) => {
  const db = openTestIndex()
  upsertWaveform(db, { ...stored, ...change })
  const { peaks, rms, maxAmplitude } = await ensureWaveform(lend(db), { ...request, force })
  // The highest peak is 1 because the peaks are divided by the loudest sample.
  expect([peaks.length, rms.length, Math.max(...peaks)]).toEqual([512, 512, 1])
  expect(getWaveform(db, 'memo-1')).toMatchObject({
    peaksJson: JSON.stringify(peaks),
    rmsJson: JSON.stringify(rms),
    maxAmplitude,
    resolution: 512,
    durationSeconds: 1,
    version: 'peaks-v1',
  })
})

test('a failure leaves the stored envelope as it was', async () => {
  const db = openTestIndex()
  upsertWaveform(db, stored)
  // The decoder fails before anything is written, so even a forced request can't lose the old row.
  const lost = ensureWaveform(lend(db), { ...request, audioPath: '/gone.m4a', force: true })
  await expect(lost).rejects.toThrow('ffmpeg peaks failed')
  expect(getWaveform(db, 'memo-1')).toMatchObject(stored)
})

test('the library is open only while the envelope is looked up and stored', async () => {
  // A database from lend stays open and wouldn't show a use outside the call, so the real
  // withIndex is passed here.
  const made = await ensureWaveform(withIndex, request)
  const stored = withIndex((index) => getWaveform(index, 'memo-1'))
  expect(stored?.peaksJson).toBe(JSON.stringify(made.peaks))
})

test('a window that asks for many waveforms at once has four made at a time', async () => {
  const most = countFfmpegs(folder)
  const index = lend(openTestIndex())
  // With an id of its own, each request finds no row and has to decode, and nine are more than may
  // run at once.
  const ids = Array.from({ length: 9 }, (_, at) => `memo-${at}`)
  await Promise.all(ids.map((sourceId) => ensureWaveform(index, { ...request, sourceId })))
  expect(most()).toBeLessThanOrEqual(4)
})
