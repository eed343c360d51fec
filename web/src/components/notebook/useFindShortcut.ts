import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { findShortcutAction, focusSearchBox } from './findShortcut.ts'

/** Quiet mode, and Command-F, which leaves it for the search box. */
export function useFindShortcut() {
  const [quiet, setQuiet] = useState(false)
  const searchBox = useRef<HTMLInputElement>(null)
  const isFocusOwed = useRef(false)

  // Only now the box is on screen again.
  useLayoutEffect(() => {
    if (quiet || !isFocusOwed.current) return
    isFocusOwed.current = false
    focusSearchBox(searchBox.current)
  }, [quiet])

  useEffect(() => {
    const hear = (event: KeyboardEvent) => {
      const action = findShortcutAction(event, quiet)
      if (action === 'none') return
      event.preventDefault()
      if (action === 'focus') focusSearchBox(searchBox.current)
      else {
        isFocusOwed.current = true
        setQuiet(false)
      }
    }
    window.addEventListener('keydown', hear)
    return () => window.removeEventListener('keydown', hear)
  }, [quiet])

  return { quiet, toggleQuiet: useStableCallback(() => setQuiet(!quiet)), searchBox }
}
