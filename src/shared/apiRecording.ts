import type { EffectiveCategory } from './categories.ts'
import type { TitleSuggestionRow } from './displayTitle.ts'
import type { TranscriptRow } from './transcript.ts'

/** One kind of sound that was heard in a recording. */
export interface AcousticComponent {
  id: string
  label: string
  confidence: number
  /** The share of the recording in which it was heard. */
  frameFraction: number
}

export interface ApiAnalysis {
  contentStyle: string
  confidence: number
  description: string | null
  components: readonly AcousticComponent[]
  /** A weak voice behind an instrument: what it says isn't worth showing. */
  backgroundVoice: boolean
  analyzedAt: string
  status: 'ready' | 'failed'
  error: string | null
  suggestedCategory: string | null
}

/** As stored, whatever its status. The title that counts is `suggestedTitle` of the recording. */
export type ApiTitleSuggestion = Pick<
  TitleSuggestionRow,
  | 'suggestedTitle'
  | 'transcript'
  | 'sampleStartSeconds'
  | 'sampleSeconds'
  | 'suggestedAt'
  | 'status'
  | 'error'
  | 'userEdited'
>

export type ApiTranscript = Pick<
  TranscriptRow,
  | 'segments'
  | 'text'
  | 'originalSegments'
  | 'sampleStartSeconds'
  | 'sampleSeconds'
  | 'isPartial'
  | 'userEdited'
  | 'speechKind'
  | 'transcribedAt'
  | 'status'
  | 'error'
>

/** Where a clip was cut. */
export interface SnippetOrigin {
  parentId: string
  parentTitle: string | null
  startSeconds: number
  endSeconds: number
  createdAt: string
  parentRecordedAt: string | null
  /** The window links back to it then. */
  parentPresent: boolean
}

/** A clip cut from a recording. */
export interface SnippetRange {
  id: string
  startSeconds: number
  endSeconds: number
}

/** A take's place in its family. */
export interface TakeOrigin {
  /** The family's first track, which counts as Take 1. */
  familyId: string
  familyTitle: string | null
  takeNumber: number
  familyPresent: boolean
  /** False once the user gave the take a title of its own. */
  familyNamed: boolean
}

/** One recording as the server tells the window of it. */
export interface ApiRecording extends EffectiveCategory {
  id: string
  /** What its source calls it; often only a timestamp. */
  originalTitle: string | null
  /** What Voice Memos shows for it; null for a recording from anywhere else. */
  voiceMemosName: string | null
  title: string | null
  suggestedTitle: string | null
  recordedAt: string | null
  modifiedAt: string | null
  durationSeconds: number | null
  audioAvailable: boolean
  /** Words typed in the app that have no recording yet. */
  wordsOnly?: true
  /** The words-only track that it was recorded on, and took the place of. */
  madeOn?: string
  /** In lower case, without its dot. */
  fileExtension: string | null
  fileSizeBytes: number | null
  audioUrl: string
  /** It lies in the Archive. What is deleted for good is never sent. */
  deleted: boolean
  tags: readonly string[]
  reviewed: boolean
  rating: number | null
  note: string
  trimStartSeconds: number | null
  trimEndSeconds: number | null
  analysis: ApiAnalysis | null
  titleSuggestion: ApiTitleSuggestion | null
  transcript: ApiTranscript | null
  /** The source that lists it ("mac-synced-store", "takes" …), never a device of the phone sync. */
  sourceDeviceId: string
  snippetOf: SnippetOrigin | null
  snippets: readonly SnippetRange[] | null
  takeOf: TakeOrigin | null
  /** Live takes in its family, the first track counted as one. */
  familyTakesUsed: number
}

/** The answer of GET `/api/recordings`. The totals are of the whole library, not of the page. */
export interface RecordingListResponse {
  source: string
  total: number
  withAudio: number
  totalAudioBytes: number
  totalAudioBytesLabel: string
  analyzedCount: number
  titledCount: number
  recordings: readonly ApiRecording[]
}

/** The answer of GET `/api/recordings/:id/peaks`. */
export interface PeaksResponse {
  id: string
  /** From 0 to 1, where 1 is the recording's own loudest sample. */
  peaks: readonly number[]
  rms: readonly number[]
  /** The loudest sample, as a share of full scale. */
  maxAmplitude: number
  resolution: number
  computedAt: string
}
