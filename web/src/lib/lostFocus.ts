let last: EventTarget | null = null

/** Takes note of what has the focus until the answered function is called. */
export function watchFocus() {
  const note = ({ target }: FocusEvent) => {
    last = target
  }
  window.addEventListener('focusin', note)
  return () => {
    window.removeEventListener('focusin', note)
    last = null
  }
}

/** Whether the focus went with what had it, which leaves it to the page. */
export const isFocusLost = () =>
  document.activeElement === document.body && last instanceof Node && !last.isConnected
