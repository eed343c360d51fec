import type { Edition } from '../shared/edition.ts'
import type { SpeechKind, TranscriptRow } from '../shared/transcript.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import type { AcousticHints } from './acousticHints.ts'

export type RecordingWithSound = VoiceMemoRecord & { resolvedBackupPath: string }

/** A recording while words and a title are found for it. */
export interface Take extends RecordingWithSound {
  /** Its words are those of the whole recording, not of one window. */
  fullTranscript: boolean
  hints: AcousticHints
  edition: Edition
}

/** The words that a take is named by, with the part of it that they stand for. */
export type TakeWords = Pick<
  TranscriptRow,
  'text' | 'segments' | 'sampleStartSeconds' | 'sampleSeconds' | 'transcribeBackend' | 'transcribeModel'
> & { speechKind: SpeechKind }
