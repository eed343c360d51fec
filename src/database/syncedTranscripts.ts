import { CLEARED_TRANSCRIPT_BACKEND } from '../shared/opBuilders.ts'
import { sameWords } from '../shared/sameWords.ts'
import type { TranscriptRow } from '../shared/transcript.ts'
import type { WritableIndex } from './access.ts'
import { carryChords, haveChordsOrStyles } from './carryChords.ts'
import { syncCategoryTags } from './labels.ts'
import { keepText, listSavedTexts } from './savedTexts.ts'
import { isNewerLocalMachineWrite, type SyncedWriteResult } from './titleSuggestions.ts'
import { withTransaction } from './transaction.ts'
import {
  areWordsCleared,
  CLEARED_ELSEWHERE_MODEL,
  getTranscript,
  hasUserWords,
  storeTranscript,
} from './transcripts.ts'
import { clearUserTranscript, hasWordsBehind } from './userTranscripts.ts'

type Originals = Pick<TranscriptRow, 'originalText' | 'originalSegments'>

export type SyncedTranscript = Omit<TranscriptRow, keyof Originals | 'words'> & {
  [Field in keyof Originals | 'words']?: TranscriptRow[Field] | undefined
}

const NOTHING_HEARD: Originals = { originalText: '', originalSegments: [] }

/** An earlier edit is none of the machine's words: it would come back when the user takes the later one away. */
function heardBehind(stored: TranscriptRow | null): Originals {
  if (stored?.userEdited) return hasWordsBehind(stored) ? stored : NOTHING_HEARD
  return stored ? { originalText: stored.text, originalSegments: stored.segments } : NOTHING_HEARD
}

/** Peers don't always send the machine's words behind a user's edit; those stored here are the next best. */
function originalsOf(row: SyncedTranscript, stored: TranscriptRow | null): Originals {
  const { originalText, originalSegments } = row.userEdited
    ? heardBehind(stored)
    : { originalText: row.text, originalSegments: row.segments }
  return {
    originalText: row.originalText ?? originalText,
    originalSegments: row.originalSegments ?? originalSegments,
  }
}

/** Stores words as the devices agreed on them. Nothing is queued: the peers know them. */
export const upsertSyncedTranscript = (
  index: WritableIndex,
  row: SyncedTranscript,
  { force = false }: { force?: boolean | undefined } = {},
) =>
  withTransaction(index, (): SyncedWriteResult => {
    const stored = getTranscript(index, row.sourceId)
    const isUsers = hasUserWords(stored) || areWordsCleared(index, row.sourceId)
    if (!force && isUsers) return 'skipped-local-edit'
    const bothMachine = stored?.status === 'ready' && !row.userEdited
    if (!force && bothMachine && isNewerLocalMachineWrite(stored.transcribedAt, row.transcribedAt))
      return 'skipped-newer-local'
    const { segments, lost } = carryChords(stored?.segments ?? [], row.segments, {
      areUsers: row.userEdited,
    })
    // Lines that a saved copy holds need no other: a phone that changes one every day would leave a copy a day, for good.
    const saved = lost.length ? listSavedTexts(index, row.sourceId).flatMap((copy) => copy.segments) : []
    const areKept = lost.every((line) => saved.some((known) => sameWords([known], [line])))
    // Machines write over each other's words, whatever stands there.
    const areSafe = areKept && (row.userEdited || !haveChordsOrStyles(segments))
    if (stored && !areSafe) keepText(index, stored)
    const areCleared = row.userEdited && row.text.trim() === ''
    storeTranscript(index, {
      ...row,
      ...originalsOf(row, stored),
      segments,
      ...(areCleared && {
        transcribeBackend: CLEARED_TRANSCRIPT_BACKEND,
        transcribeModel: CLEARED_ELSEWHERE_MODEL,
      }),
      // Timings belong to the words they came with.
      words: null,
    })
    syncCategoryTags(index, row.sourceId)
    return 'written'
  })

/** The user took their words back on another device. Chords and styles are in nobody's log. */
export const clearSyncedTranscript = (index: WritableIndex, sourceId: string) =>
  withTransaction(index, () => {
    const stored = getTranscript(index, sourceId)
    if (stored && haveChordsOrStyles(stored.segments)) keepText(index, stored)
    clearUserTranscript(index, sourceId)
  })
