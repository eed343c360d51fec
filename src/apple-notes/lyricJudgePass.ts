/*
 * Asks the local model about one note after the other and stores each verdict as it comes. A pass
 * claims a flag that the whole module shares, lists the notes whose stored hash doesn't fit their
 * text, and fills one result object while it works through them. The index is borrowed for each
 * short step and not while the model is thinking. A note may therefore change in between, and the
 * hash stored with its verdict is what shows it next time.
 */
import type { ReadableIndex } from '../database/access.ts'
import {
  listAppleNoteLyricOverrides,
  listAppleNotesForLyricJudge,
  setAppleNoteLyricModelVerdict,
} from '../database/appleNotes.ts'
import type { WithIndex } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { LocalTitleUnavailableError } from '../title/titleBackend.ts'
import { localTitleModelStatus } from '../title/titleModelFile.ts'
import { judgedTextHash, judgeLyricsLocally } from './lyricJudge.ts'
import { lyricSignals } from './lyricSignals.ts'
import { type LyricExample, pickExamples } from './pickExamples.ts'

export interface LyricJudgePassResult {
  /**
   * The sum of the four counts below: each answer raises this one and one of those.
   */
  judged: number
  lyrics: number
  poems: number
  not: number
  undecided: number
  skippedReason: 'already-running' | 'model-missing' | null
}

const COUNTED = { lyrics: 'lyrics', poem: 'poems', not: 'not' } as const

/** The notes that the detector left open and that nobody has judged as they are now. */
export const listNotesToJudge = (index: ReadableIndex) =>
  listAppleNotesForLyricJudge(index).filter(
    ({ bodyText, lyricModelHash }) => judgedTextHash(bodyText) !== lyricModelHash,
  )

const listExamples = (index: ReadableIndex) =>
  listAppleNoteLyricOverrides(index).map(
    ({ bodyText, verdict }): LyricExample => ({ text: bodyText, verdict, signals: lyricSignals(bodyText) }),
  )

/**
 * Checked and set without an await in between, so two calls can't both get past the check.
 */
let isRunning = false

async function judgeNotes(result: LyricJudgePassResult, withIndex: WithIndex, signal?: AbortSignal) {
  const notes = withIndex(listNotesToJudge)
  if (!notes.length) return
  // Read once for the whole pass: what the user decides while it runs serves as an example from
  // the next pass on.
  const examples = withIndex(listExamples)
  logger.info('lyricJudge.start', { pending: notes.length, examples: examples.length })
  try {
    for (const { noteId, bodyText } of notes) {
      if (signal?.aborted) break
      const verdict = await judgeLyricsLocally(bodyText, pickExamples(bodyText, examples), { signal })
      result.judged++
      result[verdict ? COUNTED[verdict] : 'undecided']++
      // Without a verdict no hash is stored either, so the note stays due for the next pass.
      if (!verdict) continue
      // Of the text that was judged: what Notes brought meanwhile is judged next time.
      const hash = judgedTextHash(bodyText)
      withIndex((index) => setAppleNoteLyricModelVerdict(index, noteId, verdict, hash))
    }
  } catch (error) {
    // Verdicts stored before the failure remain in either case. An unavailable model ends the pass
    // with the counts so far; other errors go to the caller.
    if (!(error instanceof LocalTitleUnavailableError)) throw error
    result.skippedReason = 'model-missing'
  }
  logger.info('lyricJudge.done', { ...result })
}

/** Has the language model settle what the detector couldn't, one note after the other. Each verdict counts at once. */
export async function runLyricJudgePass(
  withIndex: WithIndex,
  { signal }: { signal?: AbortSignal } = {},
): Promise<LyricJudgePassResult> {
  const result: LyricJudgePassResult = {
    judged: 0,
    lyrics: 0,
    poems: 0,
    not: 0,
    undecided: 0,
    skippedReason: null,
  }
  if (isRunning) return { ...result, skippedReason: 'already-running' }
  if (!localTitleModelStatus().downloaded) return { ...result, skippedReason: 'model-missing' }
  isRunning = true
  try {
    await judgeNotes(result, withIndex, signal)
    return result
  } finally {
    // Also after an error, or each later pass would be turned away as already running.
    isRunning = false
  }
}
