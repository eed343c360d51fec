import type { PassProgressState, SyncTrigger } from '../shared/containerSync.ts'

export type ReportProgress = (progress: PassProgressState) => void

const NOTHING_COUNTED = { filesDone: 0, filesTotal: 0, bytesDone: 0, bytesTotal: 0 }

/** Tells whoever asked for a pass how far it is. */
export class PassProgress {
  readonly #report: ReportProgress | undefined
  #state: PassProgressState

  constructor(trigger: SyncTrigger, report?: ReportProgress) {
    this.#report = report
    const startedAt = new Date().toISOString()
    this.#state = { trigger, startedAt, phase: 'starting', ...NOTHING_COUNTED, recordings: null }
    this.update({})
  }

  /** The next phase counts from nothing. */
  phase(phase: PassProgressState['phase'], counts: Partial<PassProgressState> = {}) {
    this.update({ phase, ...NOTHING_COUNTED, ...counts })
  }

  /** For work without figures: whoever waits ends a pass that nothing is heard of. */
  goesOn = () => this.update({})

  update(counts: Partial<PassProgressState>) {
    this.#state = { ...this.#state, ...counts }
    this.#report?.(this.#state)
  }
}
