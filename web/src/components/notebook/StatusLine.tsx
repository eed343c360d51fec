import { useEffect, useRef, useState } from 'react'
import { useLibrary } from '../../state/library.tsx'

const PASSING_MS = 2500

/** Tells what was just undone, and goes by itself. */
export function StatusLine() {
  const { lastUndone } = useLibrary()
  // One from before the notebook came on screen is no news.
  const told = useRef(lastUndone)
  const [status, setStatus] = useState<string | null>(null)
  useEffect(() => {
    if (!lastUndone || lastUndone === told.current) return undefined
    setStatus(`Undid ${lastUndone.label}`)
    const passing = setTimeout(() => {
      told.current = lastUndone
      setStatus(null)
    }, PASSING_MS)
    return () => clearTimeout(passing)
  }, [lastUndone])
  return (
    <p role="status" className="status-line">
      {status && <span>{status}</span>}
    </p>
  )
}
