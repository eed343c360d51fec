/*
 * Runs a recording's audio through the sound classifier, has its waveform made, and stores the
 * outcome in the index. The result handed back is read from the index after writing, in the same
 * shape as an analysis stored earlier. The two later steps fail differently: a waveform error is
 * logged and the analysis goes on, while a classifier error is stored as a failed analysis and
 * thrown on to the caller.
 */
import { readyAnalysis, storeFailedAnalysis } from '../analysis/analysisRows.ts'
import { classifyAudioFile } from '../analysis/runSoundClassify.ts'
import { durationOr30 } from '../audio/duration.ts'
import { ensureWaveform } from '../audio/waveform.ts'
import type { ReadableIndex } from '../database/access.ts'
import { getAnalysis, upsertAnalysis } from '../database/analyses.ts'
import type { WithIndex } from '../database/withIndex.ts'
import { analysisFromRow } from '../library/apiRecording.ts'
import type { ApiAnalysis } from '../shared/apiRecording.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'

export interface AnalysisSummary extends ApiAnalysis {
  sourceId: string
}

export function audioPathOf({ resolvedBackupPath }: VoiceMemoRecord) {
  if (!resolvedBackupPath) throw new Error('Audio file missing')
  return resolvedBackupPath
}

function readAnalysis(index: ReadableIndex, sourceId: string): AnalysisSummary | null {
  const analysis = analysisFromRow(getAnalysis(index, sourceId))
  // A missing analysis passes through as null, which lets storedAnalysis put its default in place.
  return analysis && { sourceId, ...analysis }
}

/** What was heard in a recording before. One that nobody listened to yet counts as of no kind. */
export const storedAnalysis = (index: ReadableIndex, sourceId: string): AnalysisSummary =>
  readAnalysis(index, sourceId) ?? {
    sourceId,
    contentStyle: 'Unknown',
    confidence: 0,
    description: null,
    components: [],
    backgroundVoice: false,
    analyzedAt: new Date().toISOString(),
    status: 'ready',
    error: null,
    suggestedCategory: null,
  }

/** Listens to a recording, and stores what was heard and its waveform. */
export async function analyzeRecordingRecord(
  recording: VoiceMemoRecord,
  withIndex: WithIndex,
): Promise<AnalysisSummary> {
  const { sourceId, durationSeconds } = recording
  // Stands before the try, so a recording without an audio path throws without a failed analysis
  // being stored for it.
  const audioPath = audioPathOf(recording)
  try {
    const heard = await classifyAudioFile({ audioPath, durationSeconds: durationOr30(durationSeconds) })
    try {
      // Awaited before the analysis is written. Its own try keeps an error here from turning a
      // good classification into a failed one.
      await ensureWaveform(withIndex, { sourceId, audioPath, durationSeconds, force: true })
    } catch (error) {
      console.error(`Peak extraction failed for ${sourceId}: ${errorMessage(error)}`)
    }
    return withIndex((index) => {
      upsertAnalysis(index, readyAnalysis(sourceId, heard))
      // Read back inside the same callback, so the caller gets what the index holds and not what
      // was meant to be written.
      const stored = readAnalysis(index, sourceId)
      if (!stored) throw new Error('Failed to persist analysis')
      return stored
    })
  } catch (error) {
    // The failure is kept for later readers; throwing again below lets the running caller count it
    // too.
    withIndex((index) => storeFailedAnalysis(index, sourceId, error))
    throw error
  }
}
