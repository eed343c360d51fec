import type { ReadableIndex, WritableIndex } from './access.ts'
import { recordsByIds } from './byIds.ts'
import { syncCategoryTags } from './labels.ts'
import { selectList, upsertSql } from './recordSql.ts'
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

/** Without the category, which has a writer of its own. */
const COLUMNS = {
  sourceId: 'source_id',
  contentStyle: 'content_style',
  confidence: 'confidence',
  evidenceJson: 'evidence_json',
  description: 'description',
  analyzerVersion: 'analyzer_version',
  analyzedAt: 'analyzed_at',
  status: 'status',
  error: 'error',
} as const satisfies Record<Exclude<keyof AnalysisRow, 'suggestedCategory'>, string>

export type NewAnalysis = Omit<AnalysisRow, 'analyzedAt' | 'suggestedCategory'> & {
  suggestedCategory?: string | null | undefined
}

/** A category once suggested outlives an analysis that brings none, a failed one for instance. */
export function upsertAnalysis(index: WritableIndex, { suggestedCategory, ...analysis }: NewAnalysis) {
  withTransaction(index, () => {
    index.prepare(upsertSql('analysis', COLUMNS)).run({ ...analysis, analyzedAt: new Date().toISOString() })
    if (suggestedCategory != null) {
      updateAnalysisSuggestedCategory(index, analysis.sourceId, suggestedCategory)
    }
    syncCategoryTags(index, analysis.sourceId)
  })
}

/** The analyses of the recordings that have one. */
export const getAnalysesByIds = (index: ReadableIndex, sourceIds: readonly string[]) =>
  recordsByIds(
    index,
    `SELECT ${selectList(COLUMNS)}, suggested_category AS suggestedCategory
       FROM analysis WHERE source_id IN ($ids)`,
    sourceIds,
    (row: AnalysisRow) => row,
  )

export const getAnalysis = (index: ReadableIndex, sourceId: string) =>
  getAnalysesByIds(index, [sourceId]).get(sourceId) ?? null

export function updateAnalysisSuggestedCategory(
  index: WritableIndex,
  sourceId: string,
  category: string | null,
) {
  index.prepare('UPDATE analysis SET suggested_category = ? WHERE source_id = ?').run(category, sourceId)
}
