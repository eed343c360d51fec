import { onReturn } from './windowUse.ts'

/**
 * Asks at once and then again and again, so long after each answer, until the answered function is called. While the window
 * is hidden it asks nothing. Whoever looks at the window again, or uses it after a rest, sees at once how things are.
 */
export function poll(ask: () => Promise<unknown>, pauseNow: () => number) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isAsking = false
  let isOver = false
  const go = async () => {
    clearTimeout(timer)
    if (isAsking || document.hidden) return
    isAsking = true
    await ask().catch(() => {})
    isAsking = false
    if (!isOver) timer = setTimeout(go, pauseNow())
  }
  document.addEventListener('visibilitychange', go)
  const stopListening = onReturn(go)
  void go()
  return () => {
    isOver = true
    clearTimeout(timer)
    document.removeEventListener('visibilitychange', go)
    stopListening()
  }
}
