import type { AnalyzeRunProgress, AnalyzeRunSnapshot } from '#shared/analyzeRun.ts'
import { errorMessage } from '#shared/errorMessage.ts'
import { type AnalyzeRunState, runResultSummary } from '../data/analyzeRunWords.ts'
import {
  type AnalyzeRunChoice,
  cancelAnalyzeRun,
  fetchAnalyzeStatus,
  pauseAnalyzeRun,
  resumeAnalyzeRun,
  startAnalyzeRun,
} from '../data/api/analyze.ts'
import { watched } from '../lib/watched.ts'

interface ShownRun extends AnalyzeRunChoice {
  /** A run goes on, as far as the window knows. */
  analyzing: boolean
  state: AnalyzeRunState | null
  progress: AnalyzeRunProgress | null
  /** How the last run ended, or why a command wasn't carried out. */
  message: string | null
  /** A pause, resume or cancel is on its way. */
  controlBusy: boolean
}

/** What is offered first. */
export const USUAL_CHOICE: AnalyzeRunChoice = { percent: 10, force: false }

const isActive = () =>
  fetchAnalyzeStatus().then(
    (run) => run?.active ?? false,
    () => false,
  )

/** The server's run over the library, as this window follows it. It goes on without any window. */
export class RunFollower {
  readonly shown = watched<ShownRun>({
    ...USUAL_CHOICE,
    analyzing: false,
    state: null,
    progress: null,
    message: null,
    controlBusy: false,
  })
  readonly #refreshLibrary: () => void
  /** This window's own request is open, and will say how the run ended. */
  #awaitsReply = false

  constructor(refreshLibrary: () => void) {
    this.#refreshLibrary = refreshLibrary
  }

  #show(news: Partial<ShownRun>) {
    this.shown.set({ ...this.shown.get(), ...news })
  }

  #showRun({ percent, force, state, progress }: AnalyzeRunSnapshot) {
    this.#show({ percent, force, state, progress })
  }

  #end(message: string) {
    this.#show({ analyzing: false, message })
    this.#refreshLibrary()
  }

  /** Follows a run that somebody else began: this window before it was closed, or the end of setup. */
  takeUp = async () => {
    const run = await fetchAnalyzeStatus().catch(() => null)
    if (!run?.active || this.shown.get().analyzing) return
    this.#showRun(run)
    this.#show({ analyzing: true, message: null })
  }

  look = async () => {
    const run = await fetchAnalyzeStatus()
    if (!this.shown.get().analyzing) return
    // While the own one begins, that's still the last run; at its end, the reply is on its way.
    if (!run?.active && this.#awaitsReply) return
    if (run) this.#showRun(run)
    // A server that was restarted knows of none.
    if (!run?.active)
      this.#end(run?.result ? runResultSummary(run.result) : (run?.error ?? 'Transcribe stopped'))
  }

  start = async (choice: AnalyzeRunChoice) => {
    if (this.shown.get().analyzing) return
    this.#awaitsReply = true
    this.#show({ ...choice, analyzing: true, state: 'running', progress: null, message: null })
    try {
      this.#end(runResultSummary(await startAnalyzeRun(choice)))
    } catch (error) {
      // Another run was going already, or the connection broke off: then that run is followed.
      if (!(await isActive())) this.#end(errorMessage(error))
    } finally {
      this.#awaitsReply = false
    }
  }

  togglePause = () =>
    this.shown.get().state === 'paused'
      ? this.#command('running', resumeAnalyzeRun)
      : this.#command('paused', pauseAnalyzeRun)

  cancel = () => this.#command('cancelled', cancelAnalyzeRun)

  async #command(state: AnalyzeRunState, send: () => Promise<AnalyzeRunSnapshot | null>) {
    if (this.shown.get().controlBusy) return
    this.#show({ controlBusy: true, state, message: null })
    try {
      const run = await send()
      if (run) this.#showRun(run)
    } catch (error) {
      // Of a run that has just ended the user wants to know what it did.
      if (this.shown.get().analyzing) this.#show({ message: errorMessage(error) })
    }
    this.#show({ controlBusy: false })
  }
}
