/** How long after the last title the model leaves the memory. */
export const TITLE_MODEL_IDLE_MS = 60_000

interface IdleOptions {
  onIdle: () => Promise<unknown>
  /** While it says so, the countdown begins anew instead of ending. */
  isBusy?: () => boolean
  idleMs?: number
}

/** Counts down from the last use of something that is worth keeping for a while. */
export function createTitleModelIdleScheduler({
  onIdle,
  isBusy = () => false,
  idleMs = TITLE_MODEL_IDLE_MS,
}: IdleOptions) {
  let timer: NodeJS.Timeout | undefined
  let deadline: number | null = null
  let lastActivity: number | null = null

  function cancel() {
    clearTimeout(timer)
    deadline = null
  }

  function arm() {
    cancel()
    deadline = Date.now() + idleMs
    // A command that is done must not wait for this.
    timer = setTimeout(end, idleMs).unref()
  }

  function end() {
    if (isBusy()) return arm()
    deadline = null
    lastActivity = null
    onIdle().catch(() => {})
  }

  return {
    noteActivity() {
      lastActivity = Date.now()
      arm()
    },
    isIdle: () => lastActivity === null || Date.now() - lastActivity >= idleMs,
    /** When it will end, in epoch milliseconds; null while it doesn't run. */
    deadline: () => deadline,
    cancel,
  }
}
