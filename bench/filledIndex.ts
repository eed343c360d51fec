/*
 * Fills an index with made-up rows, so that each recording has an analysis, a transcript, a title
 * suggestion, a label and a state. The ids come first, then all rows are written in one
 * transaction, and the ids go back to the caller, who asks for the rows by them or makes a store
 * with the same ids.
 */
import type { WritableIndex } from '../src/database/access.ts'
import { upsertAnalysis } from '../src/database/analyses.ts'
import { setRecordingLabels } from '../src/database/labels.ts'
import { upsertTranscript } from '../src/database/machineTranscripts.ts'
import { setRecordingStates } from '../src/database/recordingState.ts'
import { upsertTitleSuggestion } from '../src/database/titleSuggestions.ts'
import { withTransaction } from '../src/database/transaction.ts'

const LINES = 24

/** Gives that many recordings everything the library list shows of them, and answers their ids. */
export function fillIndex(index: WritableIndex, recordings: number) {
  // Padding to 32 digits makes alphabetical order the order of the numbers: without it, memo-10
  // would come before memo-9. Whoever sorts the ids can compare them with this list as it is.
  const ids = Array.from({ length: recordings }, (_, at) => `memo-${String(at).padStart(32, '0')}`)
  // The lines start four seconds apart, from 0 to 92, and so stay within the 96 seconds of the
  // sample.
  const segments = Array.from({ length: LINES }, (_, line) => ({
    t: line * 4,
    text: `Line ${line} of a song about the harbour`,
  }))
  const text = segments.map((segment) => segment.text).join('\n')
  const evidenceJson = JSON.stringify({
    components: ['Singing vocal', 'Guitar'].map((label) => ({ label, confidence: 0.8, frameFraction: 0.5 })),
  })
  withTransaction(index, () => {
    for (const sourceId of ids) {
      const sample = {
        sourceId,
        sampleStartSeconds: 0,
        sampleSeconds: 96,
        transcribeBackend: 'local',
        transcribeModel: 'base',
        status: 'ready',
        error: null,
      } as const
      upsertAnalysis(index, {
        sourceId,
        contentStyle: 'Sung',
        confidence: 0.8,
        evidenceJson,
        description: 'Singing over a guitar',
        analyzerVersion: '1',
        status: 'ready',
        error: null,
      })
      upsertTranscript(index, { ...sample, text, segments, isPartial: false, speechKind: 'lyrics' })
      upsertTitleSuggestion(index, {
        ...sample,
        originalTitle: 'New Recording',
        suggestedTitle: 'Harbour Lights',
        transcript: text,
        llmProvider: 'local',
        llmModel: 'small',
        latencyMs: 900,
        estimatedCostUsd: 0,
      })
    }
    setRecordingLabels(
      index,
      ids.map((sourceId) => ({ sourceId, reviewed: true, note: 'Try in D' })),
    )
    // Callers that need the recordings in the list the window opens with have to clear this state
    // first.
    setRecordingStates(index, ids, 'trashed')
  })
  return ids
}
