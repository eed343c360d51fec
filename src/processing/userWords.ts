import type { WritableIndex } from '../database/access.ts'
import { keepText } from '../database/savedTexts.ts'
import { withTransaction } from '../database/transaction.ts'
import { getTranscript, hasUserWords } from '../database/transcripts.ts'
import { getTypedWords, isWorkedOn } from '../database/typedWords.ts'
import { releaseClearedWords, releaseUserWrittenTranscript } from '../database/userTranscripts.ts'
import { logger } from '../diagnostics/logger.ts'

/** Keeps a copy of the words that the user wrote or edited. Only then may the next transcript take their place. */
export const saveUserWords = (index: WritableIndex, sourceId: string) =>
  withTransaction(index, () => {
    releaseClearedWords(index, sourceId)
    const transcript = getTranscript(index, sourceId)
    if (!transcript || !hasUserWords(transcript) || !transcript.text.trim()) return
    // Words typed before the recording stay on top of whatever is heard.
    const typed = getTypedWords(index, sourceId)
    if (typed && !isWorkedOn(typed, transcript)) return
    const n = keepText(index, transcript)
    releaseUserWrittenTranscript(index, sourceId)
    logger.info('process.user_text_saved', { sourceId: sourceId.slice(0, 16), n })
  })
