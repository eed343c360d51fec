import type { ApiAnalysis } from './apiRecording.ts'

export type ProcessPhase = 'classifying' | 'transcribing' | 'preparing' | 'titling' | 'done' | 'error'

/** How far the work on one recording is. */
export interface ProcessProgress {
  phase: ProcessPhase
  /** From 0 to 100. */
  percent: number
  /** Why it failed. */
  message?: string
}

/** The answer of POST `/api/recordings/:id/process`. */
export interface ProcessReply {
  /** The whole id, also where the request gave only its beginning. */
  id: string
  analysis: ApiAnalysis
  suggestedTitle: string | null
  /** The user has typed that title, maybe while this was under way. */
  titleUserEdited: boolean
  titleOk: boolean
  titleError: string | null
  /** What became of the title in Voice Memos. */
  phoneSync: { result: string } | null
}

/** One line of the answer to a request that wants to be told how far the processing is. */
export type ProcessStreamEvent =
  | { type: 'progress'; phase: ProcessPhase; percent: number; message: string | null }
  | ({ type: 'result' } & ProcessReply)
  | { type: 'error'; error: string }
