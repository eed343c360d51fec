/** The buttons that were clicked, and that the user hasn't gone to by keys since. */
const clicked = new WeakSet<EventTarget>()

/** Whether a button has the focus only because it was clicked. */
export const wasClicked = (button: Element) => clicked.has(button)

/** Takes note of clicks until the answered function is called. */
export function watchClicks() {
  let isTabbing = false
  const point = ({ target }: PointerEvent) => {
    isTabbing = false
    const button = target instanceof Element && target.closest('button, a[href]')
    if (button) clicked.add(button)
  }
  const press = ({ key }: KeyboardEvent) => {
    isTabbing = key === 'Tab'
  }
  // A dialog that gives the focus back changes nothing.
  const focus = ({ target }: FocusEvent) => {
    if (isTabbing && target) clicked.delete(target)
  }
  window.addEventListener('pointerdown', point, true)
  window.addEventListener('keydown', press, true)
  window.addEventListener('focusin', focus, true)
  return () => {
    window.removeEventListener('pointerdown', point, true)
    window.removeEventListener('keydown', press, true)
    window.removeEventListener('focusin', focus, true)
  }
}
