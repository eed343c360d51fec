import type { WritableIndex } from '../database/access.ts'
import { getAnalysis, type NewAnalysis, upsertAnalysis } from '../database/analyses.ts'
import { categoryForContentStyle } from '../shared/categories.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { ANALYZER_VERSION } from './analyzerVersion.ts'
import type { AcousticAnalysis } from './runSoundClassify.ts'

/** What is stored of a recording that was listened to. */
export const readyAnalysis = (sourceId: string, heard: AcousticAnalysis): NewAnalysis => ({
  sourceId,
  contentStyle: heard.contentStyle,
  confidence: heard.confidence,
  evidenceJson: JSON.stringify(heard.evidence),
  description: heard.description,
  analyzerVersion: heard.analyzerVersion,
  status: 'ready',
  error: null,
  suggestedCategory: categoryForContentStyle(heard.contentStyle),
})

/** A category found earlier stays. */
export const failedAnalysis = (sourceId: string, error: unknown): NewAnalysis => ({
  sourceId,
  contentStyle: 'Unknown',
  confidence: 0,
  evidenceJson: '{}',
  description: null,
  analyzerVersion: ANALYZER_VERSION,
  status: 'failed',
  error: errorMessage(error),
})

/** What was heard in a recording before stays, with its tags, when it can't be heard now: its drive may just be away. */
export function storeFailedAnalysis(index: WritableIndex, sourceId: string, error: unknown) {
  if (getAnalysis(index, sourceId)?.status !== 'ready') upsertAnalysis(index, failedAnalysis(sourceId, error))
}
