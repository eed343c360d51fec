import type { LibrarySummary } from '#shared/analyzeRun.ts'
import type { SettingsResponse } from '#shared/settings.ts'

/** A step's hold on Next. */
export interface StepGate {
  ready: boolean
  /** Done when Next is pressed. When it answers false or fails, the wizard stays. */
  beforeNext: () => Promise<boolean>
}

/** What the wizard knows. Each part is as it was last read; null when that failed. */
export interface SetupAnswers {
  settings: SettingsResponse | null
  summary: LibrarySummary | null
  /** Why the library couldn't be summed up. */
  summaryError: string | null
  /** The Voice Memos database is there. */
  fdaOk: boolean
}

/** What the wizard gives each of its steps. */
export interface SetupStepData extends SetupAnswers {
  /** Reads it all again. Never fails. */
  refresh: () => Promise<void>
  /** Shows a message under the step, or takes it away. */
  onError: (message: string | null) => void
  setStepGate: (gate: StepGate | null) => void
}

export const isLibraryReadable = ({ fdaOk, summary }: SetupAnswers) => fdaOk && summary?.available === true
