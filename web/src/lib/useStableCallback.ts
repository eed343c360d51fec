import { useCallback, useLayoutEffect, useRef } from 'react'

/** The same function for the view's whole life, which does what the latest render would: a row given it isn't drawn anew. */
export function useStableCallback<Given extends unknown[], Answer>(callback: (...given: Given) => Answer) {
  const latest = useRef(callback)
  useLayoutEffect(() => {
    latest.current = callback
  })
  return useCallback((...given: Given) => latest.current(...given), [])
}
