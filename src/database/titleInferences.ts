import type { ReadableIndex, WritableIndex } from './access.ts'
import { insertSql, selectList } from './recordSql.ts'

/** One attempt of the title benchmark. */
export interface TitleInferenceRow {
  id: number
  sourceId: string
  strategyId: string
  groundTruthTitle: string | null
  inferredTitle: string | null
  transcript: string | null
  sampleSeconds: number
  transcribeBackend: string
  transcribeModel: string
  llmProvider: string | null
  llmModel: string | null
  /** How near the inferred title comes to the true one. */
  similarity: number | null
  tokenHit: boolean | null
  transcriptChars: number
  latencyMs: number
  estimatedCostUsd: number
  status: 'ready' | 'failed'
  error: string | null
  createdAt: string
}

const COLUMNS = {
  sourceId: 'source_id',
  strategyId: 'strategy_id',
  groundTruthTitle: 'ground_truth_title',
  inferredTitle: 'inferred_title',
  transcript: 'transcript',
  sampleSeconds: 'sample_seconds',
  transcribeBackend: 'transcribe_backend',
  transcribeModel: 'transcribe_model',
  llmProvider: 'llm_provider',
  llmModel: 'llm_model',
  similarity: 'similarity',
  tokenHit: 'token_hit',
  transcriptChars: 'transcript_chars',
  latencyMs: 'latency_ms',
  estimatedCostUsd: 'estimated_cost_usd',
  status: 'status',
  error: 'error',
  createdAt: 'created_at',
} as const satisfies Record<Exclude<keyof TitleInferenceRow, 'id'>, string>

export function insertTitleInference(
  index: WritableIndex,
  row: Omit<TitleInferenceRow, 'id' | 'createdAt'> & { createdAt?: string | undefined },
) {
  index.prepare(insertSql('title_inference', COLUMNS)).run({
    ...row,
    tokenHit: row.tokenHit === null ? null : Number(row.tokenHit),
    createdAt: row.createdAt ?? new Date().toISOString(),
  })
}

export const listTitleInferences = (index: ReadableIndex): TitleInferenceRow[] =>
  index
    .prepare<[], Omit<TitleInferenceRow, 'tokenHit'> & { tokenHit: number | null }>(
      `SELECT id, ${selectList(COLUMNS)} FROM title_inference ORDER BY id`,
    )
    .all()
    .map((row) => ({ ...row, tokenHit: row.tokenHit === null ? null : row.tokenHit === 1 }))

export function clearTitleInferences(index: WritableIndex) {
  index.prepare('DELETE FROM title_inference').run()
}
