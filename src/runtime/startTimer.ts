const MINUTE_MS = 60_000

/** Waits minute by minute: a Mac that slept for a night has let the minute pass that it fell asleep in, and no more. */
export function startTimer(ms: number, end: () => void) {
  let timer: NodeJS.Timeout
  const wait = (left: number) => {
    const step = Math.min(left, MINUTE_MS)
    timer = setTimeout(() => (left > step ? wait(left - step) : end()), step)
  }
  wait(ms)
  return () => clearTimeout(timer)
}
