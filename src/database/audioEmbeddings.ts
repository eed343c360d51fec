import type { ReadableIndex, WritableIndex } from './access.ts'
import { selectByIds } from './chunks.ts'
import { jsonList } from './json.ts'

/** How a recording sounds, as one vector that grouping compares; empty after a failed attempt. */
export interface AudioEmbedding {
  sourceId: string
  model: string
  vector: number[]
  computedAt: string
  status: 'ready' | 'failed'
  error: string | null
}

export function upsertAudioEmbedding(
  index: WritableIndex,
  {
    sourceId,
    model,
    vector,
    computedAt = new Date().toISOString(),
    status,
    error = null,
  }: Omit<AudioEmbedding, 'computedAt' | 'error'> & Partial<Pick<AudioEmbedding, 'computedAt' | 'error'>>,
) {
  index
    .prepare(
      `INSERT OR REPLACE INTO audio_embeddings (source_id, model, vector_json, computed_at, status, error)
       VALUES (?, ?, ?, ?, ?, ?)`,
    )
    .run(sourceId, model, JSON.stringify(vector), computedAt, status, error)
}

export function getAudioEmbeddingsByIds(index: ReadableIndex, sourceIds: Iterable<string>) {
  const rows = selectByIds<Omit<AudioEmbedding, 'vector'> & { vectorJson: string }>(
    index,
    `SELECT source_id AS sourceId, model, vector_json AS vectorJson, computed_at AS computedAt, status, error
     FROM audio_embeddings WHERE source_id IN ($ids)`,
    sourceIds,
  )
  return new Map<string, AudioEmbedding>(
    rows.map(({ vectorJson, ...row }) => [
      row.sourceId,
      { ...row, vector: jsonList(vectorJson).filter((item) => typeof item === 'number') },
    ]),
  )
}

export const getAudioEmbedding = (index: ReadableIndex, sourceId: string) =>
  getAudioEmbeddingsByIds(index, [sourceId]).get(sourceId) ?? null
