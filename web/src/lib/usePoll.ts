import { useEffect } from 'react'
import { useStableCallback } from './useStableCallback.ts'

/**
 * Asks at once and then again and again, so long after each answer, while the view is there and it's wanted. A pause that
 * depends on the answer is a function.
 */
export function usePoll(ask: () => Promise<unknown>, pauseMs: number | (() => number), isWanted = true) {
  const askLatest = useStableCallback(ask)
  const pauseNow = useStableCallback(() => (typeof pauseMs === 'number' ? pauseMs : pauseMs()))
  useEffect(() => {
    if (!isWanted) return
    let timer: ReturnType<typeof setTimeout> | undefined
    let isOver = false
    const go = async () => {
      await askLatest().catch(() => {})
      if (!isOver) timer = setTimeout(go, pauseNow())
    }
    void go()
    return () => {
      isOver = true
      clearTimeout(timer)
    }
  }, [askLatest, pauseNow, isWanted])
}
