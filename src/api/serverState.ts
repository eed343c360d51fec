import type { IncomingMessage } from 'node:http'
import type { WithIndex } from '../database/withIndex.ts'
import type { Library } from '../library/library.ts'
import type { StartupVerdict } from '../shared/startup.ts'
import type { TakeRecorder } from '../takes/recorder.ts'
import type { ApiHostHooks } from './hostHooks.ts'
import type { IndexQueue } from './indexQueue.ts'
import type { Route } from './route.ts'
import type { WordsEdit } from './undoWords.ts'

/** Where a trial has the words edited, and what is typed of them kept, instead of in the usual places. */
export interface EditedWordPaths {
  helpWordsPath?: string | undefined
  setupWordsPath?: string | undefined
  setupDraftsDir?: string | undefined
}

/** What all requests of one started server share. */
export interface ServerState {
  startup: StartupVerdict
  firstUseComplete: boolean
  /** How often the profile was begun anew: what was asked for before must not be done after it. */
  startOvers: number
  /**
   * Another profile takes this one's place. What anybody changed meanwhile would be lost, so all changes are refused but
   * those of a take being recorded, whose files stay.
   */
  replacedBy: 'restore' | 'start over' | null
  /** The changes that are being worked on because somebody asked for them. */
  readonly changesInHand: Map<IncomingMessage, Route>
  /** Where the others wait until they may be worked on. */
  readonly indexQueue: IndexQueue
  /** What users did to the words of recordings lately, by the id that their window gave each edit. */
  readonly wordsEdits: Map<string, WordsEdit>
  /** For each recording that had no title of the user's, the latest op from before it got one. */
  readonly opsBeforeTitles: Map<string, number>
  /** How long work on the library may take to end for something that can't go on beside it. */
  readonly restorePauseTimeoutMs: number
  readonly editedWords: EditedWordPaths
  readonly library: Library
  /** The list of the library as it was last made, or is being made, for whoever asks while it's still the same. */
  listed?: { tag: string; json: Promise<Buffer> }
  /**
   * The recordings that have their place in the list because the user kept, tagged or archived them. They hold it until the next
   * start, also once that is taken back: the track may still be open, and playing.
   */
  readonly placed: Set<string>
  /** When Notes was last asked how it is, for the undo of an import. */
  notesReadAt?: number
  readonly takes: TakeRecorder
  readonly hooks: ApiHostHooks
  /** Refuses while the library was written by a newer version: the window then says that nothing was changed. */
  readonly withIndex: WithIndex
}
