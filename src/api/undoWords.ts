import { isDeepStrictEqual } from 'node:util'
import type { WritableIndex } from '../database/access.ts'
import { getTranscript } from '../database/transcripts.ts'
import { putWordsBack, type WordsBefore } from '../database/userTranscripts.ts'
import type { TranscriptSegment } from '../shared/transcript.ts'
import type { ServerState } from './serverState.ts'

/** The words that an edit found, and those that it left. */
export interface WordsEdit {
  before: WordsBefore
  /** The latest op from before it. */
  lastOp: number
  after: readonly TranscriptSegment[]
}

/** More than all windows together can undo. */
const MOST_EDITS = 100

const segmentsOf = ({ transcript }: WordsBefore) => transcript?.segments ?? []

/**
 * An edit is saved again and again while it goes on, and an undo takes all of it back; but not what others wrote in between,
 * over which the user then put their own.
 */
export function noteWordsEdit({ wordsEdits }: ServerState, id: string, edit: WordsEdit) {
  const last = wordsEdits.get(id)
  const goesOn = last && isDeepStrictEqual(last.after, segmentsOf(edit.before))
  wordsEdits.set(id, goesOn ? { ...last, after: edit.after } : edit)
  const [oldest] = wordsEdits.keys()
  if (wordsEdits.size > MOST_EDITS && oldest !== undefined) wordsEdits.delete(oldest)
}

/** Brings back what an edit found, as long as nobody has changed what it left. */
export function undoWordsEdit(index: WritableIndex, sourceId: string, { before, lastOp, after }: WordsEdit) {
  const now = getTranscript(index, sourceId)?.segments ?? []
  if (isDeepStrictEqual(now, after)) putWordsBack(index, sourceId, before, lastOp)
  // Otherwise it may have been undone already, and the answer never arrived.
  else if (!isDeepStrictEqual(now, segmentsOf(before))) throw new Error('The words have changed since.')
  return getTranscript(index, sourceId)
}
