import { isDeepStrictEqual } from 'node:util'
import type { WritableIndex } from '../database/access.ts'
import { type MachineTranscript, upsertTranscript } from '../database/machineTranscripts.ts'
import { keepText } from '../database/savedTexts.ts'
import { withTransaction } from '../database/transaction.ts'
import { areWordsClearedElsewhere, getTranscript } from '../database/transcripts.ts'
import { getTypedWords } from '../database/typedWords.ts'
import { isSung } from '../shared/contentStyles.ts'
import type { SpeechKind, TranscriptRow } from '../shared/transcript.ts'
import type { AcousticHints } from './acousticHints.ts'
import { collapseRepeatedLines, collapseRepeatedSegments } from './repeatedLines.ts'
import type { TakeWords } from './take.ts'
import { judgeStoredWords } from './transcriptQuality.ts'

/** Words of the user's serve whatever part of the take they cover, and those of a whole take for any part of it. */
export const canReuseTranscript = (row: TranscriptRow | null, fullTranscript: boolean) =>
  row?.status === 'ready' && (row.userEdited || !row.isPartial || !fullTranscript)

/** A loop or a few words are what a speech model makes of noise. What the user wrote is never doubted. */
function speechKindOf(row: TranscriptRow, hints: AcousticHints): SpeechKind {
  const { text, speechKind, userEdited, sampleSeconds } = row
  if (!userEdited || text.trim() === '') {
    return judgeStoredWords({ text, speechKind, sampleSeconds, ...hints })
  }
  return isSung(hints.contentStyle) ? 'lyrics' : 'speech'
}

/** Stored words by today's judgement, without a machine's loops. */
export function judgedWords(row: TranscriptRow, hints: AcousticHints): TranscriptRow & TakeWords {
  const speechKind = speechKindOf(row, hints)
  if (row.userEdited) return { ...row, speechKind }
  const text = collapseRepeatedLines(row.text)
  return { ...row, speechKind, text, segments: collapseRepeatedSegments(row.segments) }
}

/** Words that were there before a take was heard, which takes minutes, and are gone: the user has cleared them. */
const areCleared = (stored: TranscriptRow | null, before: TranscriptRow | null) =>
  stored === null && before?.status === 'ready'

/**
 * Stores what was heard, minutes after `before` was read. Words that the user edited or cleared since then stay so, also
 * when the run is forced; older ones are kept as a saved text before they give way. Answers the words that still stand.
 */
export const storeHeardWords = (
  index: WritableIndex,
  heard: MachineTranscript,
  { force, before }: { force: boolean; before: TranscriptRow | null },
) =>
  withTransaction(index, () => {
    const { sourceId } = heard
    const stored = getTranscript(index, sourceId)
    if (areCleared(stored, before) || areWordsClearedElsewhere(index, sourceId)) return null
    const typed = getTypedWords(index, sourceId)
    // Where only typed words are, nothing was heard yet.
    const hasWholeTake = stored?.status === 'ready' && !stored.isPartial && typed?.combinedText !== null
    if (heard.isPartial && hasWholeTake) return stored
    // What is heard goes below words typed before the recording, and takes nothing away.
    if (!stored?.userEdited || typed) {
      upsertTranscript(index, heard, { force })
      return typed && heard.text.trim() === '' ? stored : null
    }
    upsertTranscript(index, heard, { force: force && isDeepStrictEqual(stored, before) })
    const now = getTranscript(index, sourceId)
    if (now?.userEdited) return now
    keepText(index, stored)
    return null
  })

/** A transcription that failed says nothing against words that are there. */
export const storeFailedWords = (
  index: WritableIndex,
  failed: MachineTranscript,
  before: TranscriptRow | null,
) =>
  withTransaction(index, () => {
    const stored = getTranscript(index, failed.sourceId)
    if (stored?.status !== 'ready' && !areCleared(stored, before)) upsertTranscript(index, failed)
  })
