import { useEffect } from 'react'
import { useStableCallback } from './useStableCallback.ts'

/** Asks at once and then again and again, so long after each answer, while the view is there and it's wanted. */
export function usePoll(ask: () => Promise<unknown>, pauseMs: number, isWanted = true) {
  const askLatest = useStableCallback(ask)
  useEffect(() => {
    if (!isWanted) return
    let timer: ReturnType<typeof setTimeout> | undefined
    let isOver = false
    const go = async () => {
      await askLatest().catch(() => {})
      if (!isOver) timer = setTimeout(go, pauseMs)
    }
    void go()
    return () => {
      isOver = true
      clearTimeout(timer)
    }
  }, [askLatest, pauseMs, isWanted])
}
