import type { ReadableIndex } from '../database/access.ts'
import { openProcessingRequestIds } from '../database/processingRequests.ts'
import { listAttemptedSourceIds, listAwaitingTitleSourceIds, listFailures } from '../database/progress.ts'
import { listDeletedSourceIds } from '../database/recordingState.ts'
import { localTitleModelStatus } from '../title/titleModelFile.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { selectSecondTries } from './secondTries.ts'

/** How far the work on the whole library is. */
export interface LibraryProgress {
  /** Went through the whole work once, well or badly. */
  attempted: ReadonlySet<string>
  deleted: ReadonlySet<string>
  /** Lack only a title, while there is no model to find one. */
  awaitingTitle: ReadonlySet<string>
  /** These come first, in this order. */
  requested: readonly string[]
  /** These were attempted and get another chance, in this order, after everything else. */
  secondTries: readonly string[]
}

/** A recording that was left unfinished comes before everything that somebody asked for. */
export const readLibraryProgress = (
  index: ReadableIndex,
  library: readonly VoiceMemoRecord[],
  unfinished: string | null,
): LibraryProgress => ({
  attempted: listAttemptedSourceIds(index),
  deleted: listDeletedSourceIds(index),
  awaitingTitle: localTitleModelStatus().downloaded ? new Set() : listAwaitingTitleSourceIds(index),
  requested: [...(unfinished ? [unfinished] : []), ...openProcessingRequestIds(index)],
  secondTries: selectSecondTries(library, listFailures(index)),
})
