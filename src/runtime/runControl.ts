/** The run was cancelled between two takes. It says nothing of any take. */
export class RunCancelledError extends Error {
  override name = 'RunCancelledError'

  constructor(message = 'Run cancelled') {
    super(message)
  }
}

export const isRunCancelledError = (error: unknown) => error instanceof RunCancelledError

/** Whether something failed because its run was cancelled: a killed child says so in its own way. */
export const isAbortError = (error: unknown) =>
  error instanceof Error && (error.name === 'AbortError' || error.name === 'RunCancelledError')

export type RunState = 'running' | 'paused' | 'cancelled'

/**
 * Pauses, resumes and cancels a long run. The run looks here between takes and never in the middle of a write; a
 * cancellation also ends what was started with the signal.
 */
export class RunControl {
  readonly #abort = new AbortController()
  #state: RunState = 'running'
  #waiting: (() => void)[] = []

  get state() {
    return this.#state
  }

  get paused() {
    return this.#state === 'paused'
  }

  get cancelled() {
    return this.#state === 'cancelled'
  }

  get signal() {
    return this.#abort.signal
  }

  /** Each command answers whether it changed anything. */
  pause() {
    if (this.#state !== 'running') return false
    this.#state = 'paused'
    return true
  }

  resume() {
    if (this.#state !== 'paused') return false
    this.#state = 'running'
    this.#wake()
    return true
  }

  cancel() {
    if (this.#state === 'cancelled') return false
    this.#state = 'cancelled'
    this.#wake()
    this.#abort.abort(new RunCancelledError())
    return true
  }

  /** Waits while the run is paused, and throws once it's cancelled. */
  async checkpoint() {
    while (this.paused) await new Promise<void>((resolve) => this.#waiting.push(resolve))
    if (this.cancelled) throw new RunCancelledError()
  }

  #wake() {
    for (const resolve of this.#waiting.splice(0)) resolve()
  }
}
