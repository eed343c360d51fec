import type { AudioEmbedding } from '../database/audioEmbeddings.ts'
import type { SpeechKind } from '../shared/transcript.ts'
import { isTranscriptTrusted } from '../transcription/transcriptQuality.ts'
import { hasUsableLyrics } from './compareLyrics.ts'
import { CLAP_EMBEDDING_MODEL_KEY } from './embeddingModel.ts'

/** Says nothing about the take: it's tried again once the model is there. */
export const MODEL_UNAVAILABLE = 'CLAP embedding model is not available'

const PLAYED_STYLES = ['guitar', 'instrumental', 'mixed']

/** What is known of a take that tells whether it needs an embedding. */
export interface EmbeddingInputs {
  transcript: string | null
  speechKind: SpeechKind | null
  contentStyle: string | null
}

/** Only takes without enough words are told by their sound. */
export function needsAudioEmbedding({ transcript, speechKind, contentStyle }: EmbeddingInputs) {
  if (!transcript || !isTranscriptTrusted(speechKind)) return true
  return !hasUsableLyrics(transcript) && PLAYED_STYLES.includes(contentStyle?.toLowerCase() ?? '')
}

/** A vector stays whichever model made it; a failure only as long as the same model would fail again. */
export const isEmbeddingSettled = ({
  status,
  vector,
  model,
  error,
}: Pick<AudioEmbedding, 'status' | 'vector' | 'model' | 'error'>) =>
  status === 'ready' ? vector.length > 0 : model === CLAP_EMBEDDING_MODEL_KEY && error !== MODEL_UNAVAILABLE
