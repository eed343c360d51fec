import { existsSync } from 'node:fs'
import { getAudioEmbedding, upsertAudioEmbedding } from '../database/audioEmbeddings.ts'
import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { extractMiddleWindowWav } from '../transcription/sample.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { embedWav, loadEmbeddingPipeline } from './embedder.ts'
import { CLAP_EMBEDDING_MODEL_KEY } from './embeddingModel.ts'
import { type EmbeddingInputs, isEmbeddingSettled, needsAudioEmbedding } from './embeddingRules.ts'

const SAMPLE_RATE = 48_000

/** How the middle of a recording sounds, as one vector. */
export async function computeAudioEmbedding(audioPath: string, durationSeconds: number) {
  // Without the model there is nothing to cut.
  await loadEmbeddingPipeline()
  const windowSeconds = Math.min(30, Math.max(5, durationSeconds))
  const window = await extractMiddleWindowWav({
    audioPath,
    durationSeconds,
    windowSeconds,
    sampleRate: SAMPLE_RATE,
  })
  try {
    return await embedWav(window.wavPath)
  } finally {
    window.cleanup()
  }
}

type AudibleRecording = VoiceMemoRecord & { resolvedBackupPath: string }

/**
 * Asked right before listening: a pass over a library takes hours, and what was moved meanwhile, or lies on a drive that was
 * taken out, has not failed.
 */
export const isAudible = (recording: VoiceMemoRecord): recording is AudibleRecording =>
  recording.resolvedBackupPath !== null && existsSync(recording.resolvedBackupPath)

/** Listens to a recording and keeps its vector, or why there is none. Answers that reason. */
export async function embedRecording(
  { sourceId, durationSeconds, resolvedBackupPath }: AudibleRecording,
  withIndex: WithIndex,
) {
  let vector: number[] = []
  let error: string | null = null
  try {
    vector = await computeAudioEmbedding(resolvedBackupPath, durationSeconds ?? 30)
  } catch (failure) {
    error = errorMessage(failure)
    logger.warn('grouping.embed.failed', { sourceId: sourceId.slice(0, 16), message: error })
  }
  const status = error === null ? 'ready' : 'failed'
  withIndex((index) =>
    upsertAudioEmbedding(index, { sourceId, model: CLAP_EMBEDDING_MODEL_KEY, vector, status, error }),
  )
  return error
}

/** Gives a recording the embedding it needs and doesn't have. A failure never reaches the caller, only one of the index. */
export async function ensureRecordingEmbedding(
  recording: VoiceMemoRecord,
  inputs: EmbeddingInputs,
  withIndex: WithIndex = libraryIndex,
) {
  if (!isAudible(recording) || !needsAudioEmbedding(inputs)) return
  const stored = withIndex((index) => getAudioEmbedding(index, recording.sourceId))
  if (!stored || !isEmbeddingSettled(stored)) await embedRecording(recording, withIndex)
}
