import { transcriptRevertOp } from '../shared/opBuilders.ts'
import type { TranscriptRow, TranscriptSegment } from '../shared/transcript.ts'
import type { WritableIndex } from './access.ts'
import { syncCategoryTags } from './labels.ts'
import { withTransaction } from './transaction.ts'
import {
  areWordsCleared,
  getTranscript,
  isUserWrittenTranscript,
  publishTranscript,
  RELEASED_TRANSCRIPT_BACKEND,
  storeTranscript,
} from './transcripts.ts'
import {
  appendedSegments,
  getTypedWords,
  isWorkedOn,
  setTypedCombinedText,
  setTypedWords,
  type TypedWords,
} from './typedWords.ts'
import { clearUserTranscript, updateUserTranscript } from './userTranscripts.ts'

type Optional = 'userEdited' | 'speechKind' | 'vocalsSeparated' | 'transcribedAt' | 'words'

export type MachineTranscript = Omit<TranscriptRow, Optional | 'originalText' | 'originalSegments'> & {
  [Field in Optional]?: TranscriptRow[Field] | undefined
}

/** Hearing nothing is no reason to take the user's words away. */
const bringsWords = ({ status, text }: MachineTranscript) => status === 'ready' && text.trim() !== ''

/**
 * The lines that what was heard goes below: the typed ones as the user has them by now. Null when the user has worked
 * on the whole since it was put together; then nothing may touch it until it's released, with a copy kept.
 */
function typedLinesNow(typed: TypedWords, stored: TranscriptRow | null): readonly TranscriptSegment[] | null {
  if (!stored?.userEdited) return typed.segments
  // Nothing was heard yet, so all of it is typed.
  if (typed.combinedText === null) return stored.segments
  if (isWorkedOn(typed, stored) && stored.transcribeBackend !== RELEASED_TRANSCRIPT_BACKEND) return null
  // Chords and styles are no part of the text, so a line that reads the same may carry new ones.
  return typed.segments.map((line, at) => {
    const now = stored.segments[at]
    return now?.text === line.text ? now : line
  })
}

function addBelowTypedWords(
  index: WritableIndex,
  heard: MachineTranscript,
  typed: TypedWords,
  stored: TranscriptRow | null,
) {
  const { sourceId } = heard
  const own = typedLinesNow(typed, stored)
  if (!own || !bringsWords(heard)) return
  setTypedWords(index, sourceId, own)
  // Over a machine's row they would be an edit of it, which a forced transcript may replace.
  clearUserTranscript(index, sourceId)
  const { text } = updateUserTranscript(index, sourceId, appendedSegments(own, heard.segments), {
    speechKindIfNew: heard.speechKind ?? stored?.speechKind ?? 'lyrics',
  })
  setTypedCombinedText(index, sourceId, text)
}

/**
 * Stores what the machine heard. Words the user edited give way only when the caller forces it and there is a new
 * transcript; words the user wrote from nothing never do; and words typed before the recording stay on top.
 */
export function upsertTranscript(
  index: WritableIndex,
  transcript: MachineTranscript,
  { force = false }: { force?: boolean | undefined } = {},
) {
  const { sourceId, text, segments } = transcript
  withTransaction(index, () => {
    const stored = getTranscript(index, sourceId)
    const typed = getTypedWords(index, sourceId)
    if (typed) return addBelowTypedWords(index, transcript, typed, stored)
    const areCleared = areWordsCleared(index, sourceId)
    // A sample wouldn't travel, and the others would find older words again.
    if (areCleared && (!bringsWords(transcript) || transcript.isPartial)) return
    // Their status doesn't matter: words typed over a failed transcription may come from the phone still marked as failed.
    const replacesUser = stored?.userEdited === true
    if (replacesUser && (!force || isUserWrittenTranscript(stored) || !bringsWords(transcript))) return
    const row: TranscriptRow = {
      ...transcript,
      originalText: text,
      originalSegments: segments,
      userEdited: transcript.userEdited ?? false,
      speechKind: transcript.speechKind ?? null,
      vocalsSeparated: transcript.vocalsSeparated ?? false,
      transcribedAt: transcript.transcribedAt ?? new Date().toISOString(),
      words: transcript.words ?? null,
    }
    storeTranscript(index, row)
    syncCategoryTags(index, sourceId)
    publishTranscript(index, row, replacesUser || areCleared ? [transcriptRevertOp(sourceId)] : [])
  })
}
