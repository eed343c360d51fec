/*
 * Writes the same recording, waveform and stem analysis again with other values, and checks what
 * the later write replaces and what it leaves. The steps share one index and build on each other.
 * Reading an unknown recording's waveform and deleting the stems are covered along the way.
 */
import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import { countRecordings, upsertRecording } from './recordings.ts'
import { deleteStemAnalysis, listStemAnalysis, upsertStemAnalysis } from './stemAnalysis.ts'
import { getWaveform, upsertWaveform } from './waveforms.ts'

test('what the sources and the analysis tell again replaces what they told before', () => {
  const index = openTestIndex()

  const record = {
    sourceId: 'a',
    deviceId: 'takes',
    title: 'One',
    recordedAt: null,
    durationSeconds: 3.5,
    originalRelativePath: null,
    resolvedBackupPath: null,
    fileSizeBytes: 10,
    deleted: false,
    rawMetadata: { x: 1 },
  }
  expect(upsertRecording(index, record)).toEqual({ sourceId: 'a', wasNew: true })
  // The device changes here as well, but the update leaves `device_udid` out, so the row keeps
  // `takes` from its first insert. `deleted` goes from 0 to null: a source that no longer tells
  // overwrites what was known.
  const again = { ...record, deviceId: 'container', title: 'Two', deleted: null }
  expect(upsertRecording(index, again)).toEqual({ sourceId: 'a', wasNew: false })
  expect(countRecordings(index)).toBe(1)
  expect(index.prepare('SELECT * FROM recordings').get()).toMatchObject({
    device_udid: 'takes',
    title: 'Two',
    deleted: null,
    raw_metadata_json: '{"x":1}',
    import_status: 'imported',
  })

  const waveform = {
    sourceId: 'a',
    peaksJson: '[0.5]',
    rmsJson: '[0.1]',
    maxAmplitude: 0.5,
    resolution: 1,
    durationSeconds: 3.5,
    version: '1',
  }
  upsertWaveform(index, waveform)
  // Null replaces the stored rms values; it doesn't mean "leave as it is".
  upsertWaveform(index, { ...waveform, rmsJson: null, version: '2' })
  expect(getWaveform(index, 'a')).toMatchObject({ ...waveform, rmsJson: null, version: '2' })
  expect(getWaveform(index, 'b')).toBeNull()

  const stem = {
    sourceId: 'a',
    stem: 'vocals',
    contentStyle: 'Sung',
    confidence: 0.9,
    componentsJson: '[]',
    separatorModel: 'm',
    analyzerVersion: '3',
    analyzedAt: '2026-01-01T00:00:00.000Z',
  }
  upsertStemAnalysis(index, stem)
  // Another stem of the same recording gets a row of its own. The next write replaces the one of
  // `vocals` and leaves `drums` alone.
  upsertStemAnalysis(index, { ...stem, stem: 'drums' })
  upsertStemAnalysis(index, { ...stem, contentStyle: null })
  expect(listStemAnalysis(index, 'a')).toEqual([
    { ...stem, stem: 'drums' },
    { ...stem, contentStyle: null },
  ])
  // Takes the recording's id alone, and both stems go.
  deleteStemAnalysis(index, 'a')
  expect(listStemAnalysis(index, 'a')).toEqual([])
})
