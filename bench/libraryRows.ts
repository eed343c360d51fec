import type { ReadableIndex } from '../src/database/access.ts'
import { getAnalysesByIds } from '../src/database/analyses.ts'
import { getRecordingLabelsByIds } from '../src/database/labels.ts'
import { getRecordingStates } from '../src/database/recordingState.ts'
import { getTitleSuggestionsByIds } from '../src/database/titleSuggestions.ts'
import { getTranscriptsByIds } from '../src/database/transcripts.ts'

/** All that the library list asks of the index about its recordings, by the table it comes from. */
export const LIBRARY_ROWS: Record<string, (index: ReadableIndex, ids: string[]) => Map<string, unknown>> = {
  recording_state: getRecordingStates,
  title_suggestions: getTitleSuggestionsByIds,
  transcripts: getTranscriptsByIds,
  recording_labels: getRecordingLabelsByIds,
  analysis: getAnalysesByIds,
}
