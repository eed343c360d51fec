import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import { clearTitleInferences, insertTitleInference, listTitleInferences } from './titleInferences.ts'

test('attempts come back in order, as they were made', () => {
  const index = openTestIndex()
  const attempt = {
    sourceId: 'a',
    strategyId: 'contiguous_45',
    groundTruthTitle: 'Rain',
    inferredTitle: 'Rain song',
    transcript: null,
    sampleSeconds: 45,
    transcribeBackend: 'whisper',
    transcribeModel: 'small',
    llmProvider: null,
    llmModel: null,
    similarity: 0.5,
    transcriptChars: 0,
    latencyMs: 7,
    estimatedCostUsd: 0,
    status: 'ready' as const,
    error: null,
  }
  for (const tokenHit of [true, false, null]) insertTitleInference(index, { ...attempt, tokenHit })
  expect(listTitleInferences(index)).toMatchObject([
    { ...attempt, tokenHit: true },
    { tokenHit: false },
    { tokenHit: null },
  ])
  clearTitleInferences(index)
  expect(listTitleInferences(index)).toEqual([])
})
