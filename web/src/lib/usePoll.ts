import { useEffect } from 'react'
import { poll } from './poll.ts'
import { useStableCallback } from './useStableCallback.ts'

/** `poll` while the view is there and it's wanted. A pause that depends on the answer is a function. */
export function usePoll(ask: () => Promise<unknown>, pauseMs: number | (() => number), isWanted = true) {
  const askLatest = useStableCallback(ask)
  const pauseNow = useStableCallback(() => (typeof pauseMs === 'number' ? pauseMs : pauseMs()))
  useEffect(() => (isWanted ? poll(askLatest, pauseNow) : undefined), [askLatest, pauseNow, isWanted])
}
