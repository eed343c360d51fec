import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import type { RunControl } from '../runtime/runControl.ts'
import type { TitlePushOutcome } from '../voice-memos/titleSync.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'

/** What a take is at: its sound is made ready, its words are written down, or its title is found. */
export interface TitleItemStep {
  step: 'preparing' | 'transcribing' | 'titling'
  sourceId: string
}

export type TitleRunProgress =
  | { phase: 'start'; total: number }
  | {
      phase: 'item'
      /** Counted from 1. */
      index: number
      total: number
      sourceId: string
      suggestedTitle: string | null
      ok: boolean
      error?: string
    }
  | { phase: 'done'; okCount: number; failedCount: number }

export interface TitleRunOptions {
  recordings: readonly VoiceMemoRecord[]
  /** Hears whole takes. Otherwise one window of each has to do. */
  fullTranscript?: boolean | undefined
  /** Off, only words are written down. */
  suggestTitle?: boolean | undefined
  /** Works again on takes that are done. Words and titles that the user wrote still stand. */
  force?: boolean | undefined
  /** Takes the new title of a forced run from words that are there already. */
  reuseTranscript?: boolean | undefined
  /** The user asked for a new title in place of their own. */
  replaceUserTitle?: boolean | undefined
  onItemStep?: ((step: TitleItemStep) => void) | undefined
  onProgress?: ((progress: TitleRunProgress) => void) | undefined
  control?: RunControl | undefined
}

export interface TitleRunResult {
  okCount: number
  failedCount: number
  /** How many takes there were to work on. */
  queued: number
  /** In the order they were done. */
  titledIds: string[]
  cancelled: boolean
  /** Why a take failed. Its rows may not tell: words that were there before it stay as they are. */
  errorBySourceId: ReadonlyMap<string, string>
  phoneSyncBySourceId: ReadonlyMap<string, TitlePushOutcome>
}

/** Gives each recording its words and, if asked, its title, one after the other. */
export async function runTitleSuggestions(
  _options: TitleRunOptions,
  _withIndex: WithIndex = libraryIndex,
): Promise<TitleRunResult> {
  throw new Error('Takes are not titled yet')
}
