import { refreshNoteLinks } from '../apple-notes/refreshNoteLinks.ts'
import type { WritableIndex } from '../database/access.ts'
import { getTitleSuggestion, isUserTitle, upsertFailedTitle } from '../database/titleSuggestions.ts'
import { getTranscript } from '../database/transcripts.ts'
import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import { ensureRecordingEmbedding } from '../grouping/embedRecording.ts'
import { whisperModel } from '../settings/env.ts'
import type { TitleSuggestionRow } from '../shared/displayTitle.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import type { ProcessPhase, ProcessProgress } from '../shared/processing.ts'
import { isTakeId } from '../shared/sourceIds.ts'
import { runTitleSuggestions } from '../title/titleRun.ts'
import type { TitlePushOutcome } from '../voice-memos/renaming/titleSync.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import {
  type AnalysisSummary,
  analyzeRecordingRecord,
  audioPathOf,
  storedAnalysis,
} from './analyzeRecording.ts'
import { routeRecording } from './routeRecording.ts'
import { saveUserWords } from './userWords.ts'

export interface ProcessRecordingOptions {
  /** Keeps what was heard before, and the title: only the words are written down anew. */
  transcribeOnly?: boolean | undefined
  /** Off, the recording keeps its title. */
  retitle?: boolean | undefined
  /** What the recording was called when the user asked for a new title. One that they typed since then stands. */
  replacedTitle?: TitleSuggestionRow | null | undefined
  /** Keeps a copy of the user's words, which a new transcript may then replace. */
  saveUserTextFirst?: boolean | undefined
  onProgress?: ((progress: ProcessProgress) => void) | undefined
}

export interface ProcessRecordingResult {
  sourceId: string
  analysis: AnalysisSummary
  /** The one that is stored now. */
  suggestedTitle: string | null
  /** It's no new one: the user has typed it, maybe since. */
  titleUserEdited: boolean
  titleOk: boolean
  titleError: string | null
  phoneSync: TitlePushOutcome | null
}

const PERCENT: Record<ProcessPhase, number> = {
  classifying: 5,
  preparing: 28,
  transcribing: 85,
  titling: 92,
  done: 100,
  error: 100,
}

/** Notes that the work failed: the recording counts as tried, and isn't taken up again by itself. */
export function storeFailure(
  index: WritableIndex,
  { sourceId, title, durationSeconds }: VoiceMemoRecord,
  startedAt: number,
  error: string,
) {
  upsertFailedTitle(index, {
    sourceId,
    originalTitle: title,
    suggestedTitle: null,
    transcript: null,
    sampleStartSeconds: 0,
    sampleSeconds: durationSeconds ?? 0,
    transcribeBackend: 'whisper_local',
    transcribeModel: whisperModel(),
    llmProvider: null,
    llmModel: null,
    latencyMs: Date.now() - startedAt,
    estimatedCostUsd: 0,
    status: 'failed',
    error,
  })
}

/** Listens to a recording, writes down its words and gives it a title. What the user wrote stands. */
export async function processRecordingRecord(
  recording: VoiceMemoRecord,
  options: ProcessRecordingOptions = {},
  withIndex: WithIndex = libraryIndex,
): Promise<ProcessRecordingResult> {
  const { sourceId } = recording
  const { transcribeOnly = false, saveUserTextFirst = false, replacedTitle } = options
  audioPathOf(recording)
  if (saveUserTextFirst) withIndex((index) => saveUserWords(index, sourceId))

  // A take is called by its family and its number.
  const retitle = options.retitle !== false && !transcribeOnly && !isTakeId(sourceId)
  const startedAt = Date.now()
  const report = (phase: ProcessPhase, percent = PERCENT[phase]) => options.onProgress?.({ phase, percent })
  try {
    report(transcribeOnly ? 'transcribing' : 'classifying', PERCENT.classifying)
    const analysis = transcribeOnly
      ? withIndex((index) => storedAnalysis(index, sourceId))
      : await analyzeRecordingRecord(recording, withIndex)
    const run = await runTitleSuggestions(
      {
        recordings: [recording],
        force: true,
        fullTranscript: true,
        suggestTitle: retitle,
        reuseTranscript: retitle,
        replacedTitle,
        onItemStep: ({ step }) => report(step),
      },
      withIndex,
    )
    const { title, transcript } = withIndex((index) => ({
      title: getTitleSuggestion(index, sourceId),
      transcript: getTranscript(index, sourceId),
    }))
    await ensureRecordingEmbedding(
      recording,
      {
        transcript: transcript?.text ?? null,
        speechKind: transcript?.speechKind ?? null,
        contentStyle: analysis.contentStyle,
      },
      withIndex,
    )
    await refreshNoteLinks({ recordingIds: [sourceId] }, withIndex)
    await routeRecording(recording, withIndex)
    report('done')
    return {
      sourceId,
      analysis,
      suggestedTitle: title?.suggestedTitle ?? null,
      titleUserEdited: isUserTitle(title),
      titleOk: run.okCount > 0 && transcript?.status === 'ready',
      titleError: run.errorBySourceId.get(sourceId) ?? null,
      phoneSync: run.phoneSyncBySourceId.get(sourceId) ?? null,
    }
  } catch (error) {
    const message = errorMessage(error)
    options.onProgress?.({ phase: 'error', percent: PERCENT.error, message })
    withIndex((index) => storeFailure(index, recording, startedAt, message))
    throw error
  }
}
