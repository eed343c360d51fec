import type { ApiAnalysis, SnippetOrigin, SnippetRange, TakeOrigin } from '#shared/apiRecording.ts'
import { type EffectiveCategory, MEMO_CATEGORIES, UNCATEGORIZED } from '#shared/categories.ts'
import type { ContentStyle } from '#shared/contentStyles.ts'
import type { SpeechKind, TranscriptSegment } from '#shared/transcript.ts'

export const CATEGORIES = [...MEMO_CATEGORIES, UNCATEGORIZED] as const
export type Category = (typeof CATEGORIES)[number]

export const STRUCTURAL_ROLES = ['Chorus', 'Verse', 'Bridge', 'Hook', 'Intro', 'Outro', 'Unknown'] as const
export type StructuralRole = (typeof STRUCTURAL_ROLES)[number]

export type ProcessingState =
  | 'not_processed'
  | 'transcribing'
  | 'analyzing'
  | 'ready'
  | 'transcript_unavailable'
  | 'audio_missing'
  | 'failed'

/** Who said so. What the user said survives whatever the machine finds later. */
export type ClassifiedBy = EffectiveCategory['categorySource']

export type RecordingClassification = Readonly<{
  category: Category
  contentStyle: ContentStyle
  suggestedRole: StructuralRole
  confidence: number
  /** What was heard; only a finished analysis has any. */
  components?: ApiAnalysis['components']
  categorySource: ClassifiedBy
  contentStyleSource: ClassifiedBy
  roleSource: ClassifiedBy
  contentDescription: string
}>

export type TranscriptMeta = Readonly<{
  sampleStartSeconds: number
  sampleSeconds: number
  isPartial: boolean
  speechKind: SpeechKind | null
}>

/**
 * One recording as the window knows it. It's never changed in place, only replaced by a changed copy: lists and the
 * search remember what they worked out for each record.
 */
export type UiRecording = Readonly<{
  id: string
  title: string
  /** The name it had before it was given a title, as Voice Memos shows it. */
  originalTitle: string | null
  suggestedTitle: string | null
  /** It still carries a placeholder for a name. */
  isUntitled: boolean
  titleUserEdited: boolean
  recordedAt: string
  modifiedAt: string | null
  durationSeconds: number
  fileSizeBytes: number | null
  category: Category
  contentStyle: ContentStyle
  tags: readonly string[]
  reviewed: boolean
  /** From 0 to 10; older libraries hold some, nothing gives them any more. */
  rating: number | null
  note: string
  trimStartSeconds: number | null
  trimEndSeconds: number | null
  /** It lies in the Archive. */
  trashed: boolean
  processingState: ProcessingState
  transcript: readonly TranscriptSegment[] | null
  /** The machine's words from before the user's edits. */
  originalTranscript: readonly TranscriptSegment[] | null
  transcriptUserEdited: boolean
  transcriptMeta: TranscriptMeta | null
  backgroundVoice: boolean
  analyzedAt: string | null
  transcribedAt: string | null
  classification: RecordingClassification
  /** Bar heights from 0 to 1, drawn until the real ones are there. */
  waveform: readonly number[]
  audioMissing: boolean
  wordsOnly?: true
  /** The words-only track that it was recorded on, and took the place of. */
  madeOn?: string
  sourceDeviceId: string | null
  snippetOf: SnippetOrigin | null
  snippets: readonly SnippetRange[] | null
  takeOf: TakeOrigin | null
  /** Live takes in its family, its first track counted as one. */
  familyTakesUsed: number
  /** How far a new title is on its way to the phone. Only the window's own store sets these two. */
  phoneSyncStatus?: string
  phoneSyncError?: string | null
}>
