import { useEffect } from 'react'
import { recordingSearchText } from './memoSearch.ts'
import type { Memo } from './memos.ts'

/** Between two looks at the clock. */
const RECORDINGS_AT_A_TIME = 20

/** Reads the words of all recordings while nothing else goes on, so that the first letter typed finds them ready. */
export function useWarmSearch(memos: readonly Memo[]) {
  useEffect(() => {
    let next = 0
    const read = (deadline: IdleDeadline) => {
      while (next < memos.length && deadline.timeRemaining() > 1) {
        for (const { foundBy } of memos.slice(next, next + RECORDINGS_AT_A_TIME)) {
          foundBy.forEach(recordingSearchText)
        }
        next += RECORDINGS_AT_A_TIME
      }
      if (next < memos.length) waiting = requestIdleCallback(read)
    }
    let waiting = requestIdleCallback(read)
    return () => cancelIdleCallback(waiting)
  }, [memos])
}
