/** What the user types before anything is wiped. */
export const RESET_CONFIRM_WORD = 'reset'

export const resetConfirmed = (typed: string) => typed.trim() === RESET_CONFIRM_WORD

type ShortcutKey = Pick<KeyboardEvent, 'key' | 'metaKey' | 'shiftKey' | 'altKey' | 'ctrlKey'>

/** No menu lists it. The desktop shell catches the key before the page hears it. */
export const isStartOverShortcut = ({ key, metaKey, shiftKey, altKey, ctrlKey }: ShortcutKey) =>
  key.toLowerCase() === 's' && metaKey && shiftKey && !altKey && !ctrlKey

interface StartOverSteps {
  startOver: () => Promise<void>
  armFirstUse: () => void
  reload: () => void
}

/** In this order, since a wipe that failed must not send a working library back to setup. */
export async function startOverAndReload({ startOver, armFirstUse, reload }: StartOverSteps) {
  await startOver()
  armFirstUse()
  reload()
}
