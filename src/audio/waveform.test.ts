import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import { openWorkbenchIndex } from '../database/open.ts'
import { getWaveform, upsertWaveform } from '../database/waveforms.ts'
import { WORKBENCH_INDEX_DB_PATH } from '../filesystem/paths.ts'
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

const request = { sourceId: 'memo-1', audioPath, durationSeconds: 1 }
const stored = {
  sourceId: 'memo-1',
  peaksJson: '[0.5,1]',
  rmsJson: '[0.1,0.2]',
  maxAmplitude: 0.75,
  resolution: 2,
  durationSeconds: null,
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
  expect(await ensureWaveform({ ...request, audioPath: '/gone.m4a', db })).toEqual(envelope)
})

test.each([
  ['made in another way', { version: 'peaks-v0' }, false],
  ['without buckets', { peaksJson: '[]' }, false],
  ['that cannot be read', { peaksJson: '[0.5,' }, false],
  ['of audio that changed', {}, true],
])('a stored envelope %s is replaced', async (_, change, force) => {
  const db = openTestIndex()
  upsertWaveform(db, { ...stored, ...change })
  const { peaks, rms, maxAmplitude } = await ensureWaveform({ ...request, force, db })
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
  const lost = ensureWaveform({ ...request, audioPath: '/gone.m4a', force: true, db })
  await expect(lost).rejects.toThrow('ffmpeg peaks failed')
  expect(getWaveform(db, 'memo-1')).toMatchObject(stored)
})

test("without an open index the envelope goes to the library's own", async () => {
  const made = await ensureWaveform(request)
  const index = openWorkbenchIndex(WORKBENCH_INDEX_DB_PATH)
  expect(getWaveform(index, 'memo-1')?.peaksJson).toBe(JSON.stringify(made.peaks))
  index.close()
})
