import type { SpeechKind } from '../shared/transcript.ts'
import type { ReadableIndex, WritableIndex } from './access.ts'
import { selectByIds } from './byIds.ts'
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

export interface Unembedded {
  sourceId: string
  /** What was heard, where that is ready. */
  transcript: string | null
  speechKind: SpeechKind | null
  contentStyle: string | null
  /** An attempt that brought none. */
  attempt: Pick<AudioEmbedding, 'model' | 'vector' | 'status' | 'error'> | null
}

const NO_VECTOR = '[]'

/** Which of these recordings have no vector, with what tells whether they need one. */
export function listUnembedded(index: ReadableIndex, sourceIds: readonly string[]): Unembedded[] {
  const rows = index.prepare<
    [string],
    Omit<Unembedded, 'attempt'> & {
      model: string | null
      status: AudioEmbedding['status']
      error: string | null
    }
  >(
    `SELECT ids.value AS sourceId, text AS transcript, speech_kind AS speechKind, content_style AS contentStyle,
       model, embedding.status AS status, embedding.error AS error
     FROM json_each(?) AS ids
     LEFT JOIN transcripts AS transcript ON transcript.source_id = ids.value AND transcript.status = 'ready'
     LEFT JOIN analysis ON analysis.source_id = ids.value
     LEFT JOIN audio_embeddings AS embedding ON embedding.source_id = ids.value
     WHERE embedding.status IS NOT 'ready' OR octet_length(vector_json) = ${NO_VECTOR.length}`,
  )
  return rows.all(JSON.stringify(sourceIds)).map(({ model, status, error, ...row }) => ({
    ...row,
    attempt: model === null ? null : { model, vector: [], status, error },
  }))
}

export const getAudioEmbedding = (index: ReadableIndex, sourceId: string) =>
  getAudioEmbeddingsByIds(index, [sourceId]).get(sourceId) ?? null
