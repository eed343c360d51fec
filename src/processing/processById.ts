import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import type { AnalysisSummary } from '../shared/processing.ts'
import type { ProcessRecordingOptions, ProcessRecordingResult } from './processRecording.ts'

export type ProcessRequestOptions = Pick<ProcessRecordingOptions, 'retitle' | 'transcribeOnly' | 'onProgress'>

/** What the user asks of one recording. Half an id will do: the first recording whose id begins with it is meant. */
export async function processRecordingById(
  _id: string,
  _options: ProcessRequestOptions = {},
  _withIndex: WithIndex = libraryIndex,
): Promise<ProcessRecordingResult> {
  throw new Error('Recordings are not processed yet')
}

/** Only listens to it. */
export async function analyzeRecordingById(
  _id: string,
  _withIndex: WithIndex = libraryIndex,
): Promise<AnalysisSummary> {
  throw new Error('Recordings are not processed yet')
}
