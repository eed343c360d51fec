const STEP_MS = 5000

/**
 * Measures work. It stands still while the Mac sleeps, as it mostly does during a run of hours, and whoever sets the time
 * changes nothing. Stop it when the work is done.
 */
export function startAwakeClock() {
  let awakeMs = 0
  let last = performance.now()
  const now = () => {
    const at = performance.now()
    // A step that took much longer was slept through.
    awakeMs += Math.min(at - last, 2 * STEP_MS)
    last = at
    return awakeMs
  }
  const timer = setInterval(now, STEP_MS).unref()
  return { now, stop: () => clearInterval(timer) }
}
