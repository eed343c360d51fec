import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import { getAudioEmbedding, getAudioEmbeddingsByIds, upsertAudioEmbedding } from './audioEmbeddings.ts'

test('a new embedding takes the place of a failed one', () => {
  const index = openTestIndex()
  const attempt = { sourceId: 'r1', model: 'm', computedAt: '2026-01-01T00:00:00.000Z' }
  upsertAudioEmbedding(index, { ...attempt, vector: [], status: 'failed', error: 'no sound' })
  expect(getAudioEmbedding(index, 'r1')).toMatchObject({ status: 'failed', error: 'no sound', vector: [] })
  upsertAudioEmbedding(index, { ...attempt, vector: [0.25, -1], status: 'ready' })
  expect(getAudioEmbeddingsByIds(index, ['r1', 'r2'])).toEqual(
    new Map([['r1', { ...attempt, vector: [0.25, -1], status: 'ready', error: null }]]),
  )
})

test.each([
  ['[0.5,"x",1]', [0.5, 1]],
  ['{"0":1}', []],
  ['[0.5', []],
])('a damaged vector %s reads as its numbers', (stored, vector) => {
  const index = openTestIndex()
  upsertAudioEmbedding(index, { sourceId: 'r1', model: 'm', vector: [], status: 'ready' })
  index.prepare('UPDATE audio_embeddings SET vector_json = ?').run(stored)
  expect(getAudioEmbedding(index, 'r1')?.vector).toEqual(vector)
})
