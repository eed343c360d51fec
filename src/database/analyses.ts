import type { ReadableIndex, WritableIndex } from './access.ts'
import { selectByIds } from './chunks.ts'
import { syncCategoryTags } from './labels.ts'
import { withTransaction } from './transaction.ts'

/** What was heard in a recording. */
export interface AnalysisRow {
  sourceId: string
  /** "Unknown" when the analysis failed. */
  contentStyle: string
  confidence: number
  /** The classifier's evidence, an object with a list of `components`; "{}" when there is none. */
  evidenceJson: string
  description: string | null
  analyzerVersion: string
  analyzedAt: string
  status: 'ready' | 'failed'
  error: string | null
  suggestedCategory: string | null
}

export type NewAnalysis = Omit<AnalysisRow, 'analyzedAt' | 'suggestedCategory'> & {
  suggestedCategory?: string | null | undefined
}

/** A category once suggested outlives an analysis that brings none, a failed one for instance. */
export function upsertAnalysis(index: WritableIndex, analysis: NewAnalysis) {
  withTransaction(index, () => {
    index
      .prepare(
        `INSERT INTO analysis
           (source_id, content_style, confidence, evidence_json, description, analyzer_version, analyzed_at,
            status, error, suggested_category)
         VALUES
           (@sourceId, @contentStyle, @confidence, @evidenceJson, @description, @analyzerVersion, @analyzedAt,
            @status, @error, @suggestedCategory)
         ON CONFLICT (source_id) DO UPDATE SET
           content_style = excluded.content_style, confidence = excluded.confidence,
           evidence_json = excluded.evidence_json, description = excluded.description,
           analyzer_version = excluded.analyzer_version, analyzed_at = excluded.analyzed_at,
           status = excluded.status, error = excluded.error,
           suggested_category = COALESCE(excluded.suggested_category, suggested_category)`,
      )
      .run({
        ...analysis,
        suggestedCategory: analysis.suggestedCategory ?? null,
        analyzedAt: new Date().toISOString(),
      })
    syncCategoryTags(index, analysis.sourceId)
  })
}

/** The analyses of the recordings that have one. */
export function getAnalysesByIds(index: ReadableIndex, sourceIds: readonly string[]) {
  const rows = selectByIds<AnalysisRow>(
    index,
    `SELECT source_id AS sourceId, content_style AS contentStyle, confidence, evidence_json AS evidenceJson,
            description, analyzer_version AS analyzerVersion, analyzed_at AS analyzedAt, status, error,
            suggested_category AS suggestedCategory
       FROM analysis WHERE source_id IN ($ids)`,
    sourceIds,
  )
  return new Map(rows.map((row) => [row.sourceId, row]))
}

export const getAnalysis = (index: ReadableIndex, sourceId: string) =>
  getAnalysesByIds(index, [sourceId]).get(sourceId) ?? null

export function updateAnalysisSuggestedCategory(
  index: WritableIndex,
  sourceId: string,
  category: string | null,
) {
  index.prepare('UPDATE analysis SET suggested_category = ? WHERE source_id = ?').run(category, sourceId)
}
