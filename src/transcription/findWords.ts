import { upsertTranscript } from '../database/machineTranscripts.ts'
import { isUserWrittenTranscript } from '../database/transcripts.ts'
import type { WithIndex } from '../database/withIndex.ts'
import type { TranscriptRow } from '../shared/transcript.ts'
import { type Hearing, heardWindow, hearWords, readEmbeddedWords } from './hearWords.ts'
import { canReuseTranscript, judgedWords, storeHeardWords } from './storedWords.ts'
import type { Take, TakeWords } from './take.ts'

interface WordSearch extends Hearing {
  /** What is stored of the take. */
  before: TranscriptRow | null
  force: boolean
  /** Stored words are used also when forced. */
  reuseTranscript: boolean
}

/** The words of a take: those it has, Voice Memos' own, or what is heard now. They are stored, whatever comes later. */
export async function findWords(take: Take, search: WordSearch, withIndex: WithIndex): Promise<TakeWords> {
  const { before, force, reuseTranscript } = search
  // One window of a long take must not take the place of all its words, not even when asked to hear it anew.
  const isWhole = before?.status === 'ready' && !before.isPartial && heardWindow(take).isPartial
  const isHeardAnew = force && !reuseTranscript && !isWhole && !isUserWrittenTranscript(before)
  if (before && !isHeardAnew && canReuseTranscript(before, take.fullTranscript)) {
    const words = judgedWords(before, take.hints)
    const isChanged = words.text !== before.text || words.speechKind !== before.speechKind
    if (isChanged && !before.userEdited) {
      // Stored as made today, and without times of single words that may be gone.
      withIndex((index) => upsertTranscript(index, { ...words, words: null, transcribedAt: undefined }))
    }
    return words
  }
  const heard = (await readEmbeddedWords(take)) ?? (await hearWords(take, search))
  const standing = withIndex((index) => storeHeardWords(index, heard, { force, before }))
  return standing ? judgedWords(standing, take.hints) : heard
}
