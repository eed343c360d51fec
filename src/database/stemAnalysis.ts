/*
 * Keeps the findings for each stem of a recording, one row per recording and stem. Writing a stem
 * again overwrites its row, while listing and deleting work on all stems of one recording.
 */
import type { ReadableIndex, WritableIndex } from './access.ts'

/** What one separated stem of a recording held. The stem's audio isn't kept. */
export interface StemAnalysisRow {
  sourceId: string
  stem: string
  contentStyle: string | null
  confidence: number | null
  /**
   * Passed through as text: it is neither parsed nor checked here, so that is up to the callers.
   */
  componentsJson: string
  separatorModel: string
  analyzerVersion: string
  analyzedAt: string
}

export function upsertStemAnalysis(
  index: WritableIndex,
  stem: Omit<StemAnalysisRow, 'analyzedAt'> & { analyzedAt?: string | undefined },
) {
  // A conflict on the pair replaces everything else, the time included. Other stems of the
  // recording are untouched, so a stem that a later analysis no longer yields keeps its old row
  // until deleteStemAnalysis removes it.
  index
    .prepare(
      `INSERT INTO stem_analysis
         (source_id, stem, content_style, confidence, components_json, separator_model, analyzer_version, analyzed_at)
       VALUES
         (@sourceId, @stem, @contentStyle, @confidence, @componentsJson, @separatorModel, @analyzerVersion,
          @analyzedAt)
       ON CONFLICT (source_id, stem) DO UPDATE SET
         content_style = excluded.content_style, confidence = excluded.confidence,
         components_json = excluded.components_json, separator_model = excluded.separator_model,
         analyzer_version = excluded.analyzer_version, analyzed_at = excluded.analyzed_at`,
    )
    .run({ ...stem, analyzedAt: stem.analyzedAt ?? new Date().toISOString() })
}

export const listStemAnalysis = (index: ReadableIndex, sourceId: string) =>
  index
    .prepare<[string], StemAnalysisRow>(
      `SELECT source_id AS sourceId, stem, content_style AS contentStyle, confidence,
              components_json AS componentsJson, separator_model AS separatorModel,
              analyzer_version AS analyzerVersion, analyzed_at AS analyzedAt
         FROM stem_analysis WHERE source_id = ? ORDER BY stem`,
    )
    .all(sourceId)

export function deleteStemAnalysis(index: WritableIndex, sourceId: string) {
  index.prepare('DELETE FROM stem_analysis WHERE source_id = ?').run(sourceId)
}
