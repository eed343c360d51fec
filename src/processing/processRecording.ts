import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import type { AnalysisSummary, ProcessProgress } from '../shared/processing.ts'
import type { TitlePushOutcome } from '../voice-memos/titleSync.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'

export interface ProcessRecordingOptions {
  /** Keeps what was heard before, and the title: only the words are written down anew. */
  transcribeOnly?: boolean | undefined
  /** Off, the recording keeps its title. */
  retitle?: boolean | undefined
  /** The user asked for a new title, in place of their own too. */
  userAskedRetitle?: boolean | undefined
  /** Keeps a copy of the user's words before new ones may replace them. */
  saveUserTextFirst?: boolean | undefined
  onProgress?: ((progress: ProcessProgress) => void) | undefined
}

export interface ProcessRecordingResult {
  sourceId: string
  analysis: AnalysisSummary
  /** The one that is stored now. */
  suggestedTitle: string | null
  titleOk: boolean
  titleError: string | null
  phoneSync: TitlePushOutcome | null
}

/** Listens to a recording, writes down its words and gives it a title. What the user wrote stands. */
export async function processRecordingRecord(
  _recording: VoiceMemoRecord,
  _options: ProcessRecordingOptions = {},
  _withIndex: WithIndex = libraryIndex,
): Promise<ProcessRecordingResult> {
  throw new Error('Recordings are not processed yet')
}
