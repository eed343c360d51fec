import { isDeepStrictEqual } from 'node:util'
import type { WritableIndex } from '../database/access.ts'
import { type MachineTranscript, upsertTranscript } from '../database/machineTranscripts.ts'
import { keepText } from '../database/savedTexts.ts'
import { withTransaction } from '../database/transaction.ts'
import { getTranscript, hasUserWords } from '../database/transcripts.ts'
import { getTypedWords } from '../database/typedWords.ts'
import type { TranscriptRow } from '../shared/transcript.ts'
import { collapseRepeatedLines, collapseRepeatedSegments } from '../transcription/repeatedLines.ts'
import { assessTranscriptQuality } from '../transcription/transcriptQuality.ts'
import type { AcousticHints } from './acousticHints.ts'
import type { TakeWords } from './take.ts'

/** Words of the user's serve whatever part of the take they cover. */
export const canReuseTranscript = (row: TranscriptRow | null, fullTranscript: boolean) =>
  row?.status === 'ready' && (row.userEdited || row.isPartial !== fullTranscript)

/** Stored words by today's judgement. The user's stay as they are, and nobody counts them against the sound. */
export function judgedWords(row: TranscriptRow, hints: AcousticHints): TranscriptRow & TakeWords {
  const { text, segments, userEdited } = row
  const sampleSeconds = userEdited ? 0 : row.sampleSeconds
  const { speechKind } = assessTranscriptQuality({ text, sampleSeconds, ...hints })
  if (userEdited) return { ...row, speechKind }
  return {
    ...row,
    speechKind,
    text: collapseRepeatedLines(text),
    segments: collapseRepeatedSegments(segments),
  }
}

/**
 * Stores what was heard, minutes after `before` was read. Words that the user edited since then stay, also when the run
 * is forced; older ones are kept as a saved text before they give way. Answers the user's words where they still stand.
 */
export const storeHeardWords = (
  index: WritableIndex,
  heard: MachineTranscript,
  { force, before }: { force: boolean; before: TranscriptRow | null },
) =>
  withTransaction(index, () => {
    const { sourceId } = heard
    const stored = getTranscript(index, sourceId)
    // What is heard goes below words typed before the recording, and takes nothing away.
    if (!stored || !hasUserWords(stored) || getTypedWords(index, sourceId)) {
      upsertTranscript(index, heard, { force })
      return null
    }
    upsertTranscript(index, heard, { force: force && isDeepStrictEqual(stored, before) })
    const now = getTranscript(index, sourceId)
    if (hasUserWords(now)) return now
    keepText(index, stored)
    return null
  })

/** A transcription that failed says nothing against words that are there. */
export const storeFailedWords = (index: WritableIndex, failed: MachineTranscript) =>
  withTransaction(index, () => {
    if (getTranscript(index, failed.sourceId)?.status !== 'ready') upsertTranscript(index, failed)
  })
