/*
 * Checks against a test index that a failure is written over nothing or over an earlier failure,
 * but not over a ready analysis.
 */
import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import { getAnalysis, upsertAnalysis } from '../database/analyses.ts'
import { getRecordingLabelsByIds } from '../database/labels.ts'
import { readyAnalysis, storeFailedAnalysis } from './analysisRows.ts'
import { aggregateContentStyle } from './judgeContentStyle.ts'

test('a recording that cannot be heard now keeps what was heard in it, with its tags', () => {
  const index = openTestIndex()
  const frames = [0, 1, 2].map((time) => ({ time, labels: { acoustic_guitar: 0.9, guitar: 0.9 } }))
  upsertAnalysis(index, readyAnalysis('a', { ...aggregateContentStyle(frames), analyzerVersion: '1' }))
  // Reads the index anew at each call, so before and after can be compared.
  const stored = () => [getAnalysis(index, 'a'), getRecordingLabelsByIds(index, ['a']).get('a')]
  const before = stored()
  expect(before).toMatchObject([{ status: 'ready' }, { tags: ['guitar'] }])
  storeFailedAnalysis(index, 'a', new Error('No such file'))
  expect(stored()).toEqual(before)

  storeFailedAnalysis(index, 'b', new Error('No such file'))
  // The row for b is failed, not ready, so the later error replaces the earlier one.
  storeFailedAnalysis(index, 'b', new Error('Permission denied'))
  expect(getAnalysis(index, 'b')).toMatchObject({ status: 'failed', error: 'Permission denied' })
})
