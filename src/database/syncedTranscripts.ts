import type { TranscriptRow } from '../shared/transcript.ts'
import type { WritableIndex } from './access.ts'
import { syncCategoryTags } from './labels.ts'
import { isNewerLocalMachineWrite, type SyncedWriteResult } from './titleSuggestions.ts'
import { withTransaction } from './transaction.ts'
import { getTranscript, hasUserWords, storeTranscript } from './transcripts.ts'
import { hasWordsBehind } from './userTranscripts.ts'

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
    if (!force && hasUserWords(stored)) return 'skipped-local-edit'
    const bothMachine = stored?.status === 'ready' && !row.userEdited
    if (!force && bothMachine && isNewerLocalMachineWrite(stored.transcribedAt, row.transcribedAt))
      return 'skipped-newer-local'
    // Timings belong to the words they came with.
    storeTranscript(index, { ...row, ...originalsOf(row, stored), words: null })
    syncCategoryTags(index, row.sourceId)
    return 'written'
  })
