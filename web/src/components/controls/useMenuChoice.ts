import { useRef } from 'react'

/** What is chosen in a menu is done once the focus is back, so that a question about it can leave it there again. */
export function useMenuChoice(returnFocus: () => void) {
  const chosen = useRef<(() => void) | null>(null)
  return {
    choose(deed: () => void) {
      chosen.current = deed
    },
    onCloseAutoFocus(event: Event) {
      event.preventDefault()
      returnFocus()
      chosen.current?.()
      chosen.current = null
    },
  }
}
