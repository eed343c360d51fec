import { useEffect, useRef, useState } from 'react'
import { useLibrary } from './library.tsx'

const PASSING_MS = 2500

/** What is being undone, or just was; that goes by itself. */
export function useUndone() {
  const { lastUndone, undoing } = useLibrary()
  // One from before the screen was there is no news.
  const told = useRef(lastUndone)
  const [undone, setUndone] = useState<string | null>(null)
  useEffect(() => {
    const isNews = lastUndone !== null && lastUndone !== told.current
    setUndone(isNews ? `Undid ${lastUndone.label}` : null)
    if (!isNews) return undefined
    const passing = setTimeout(() => {
      told.current = lastUndone
      setUndone(null)
    }, PASSING_MS)
    return () => clearTimeout(passing)
  }, [lastUndone])
  return undoing === null ? undone : `Undoing ${undoing}…`
}
