import { HELP_EDIT_EVENT, HELP_EDIT_MODE_EVENT, onWindowEvent, sayOnWindow } from '../../data/windowEvents.ts'

/** What the app's frame, the help panel and the setup words agree by on whether help can be edited. */
export type HelpEditRequest = 'on' | 'toggle'

let waiting: HelpEditRequest | null = null

type ShortcutKey = Pick<KeyboardEvent, 'key' | 'metaKey' | 'shiftKey' | 'altKey' | 'ctrlKey'>

export const isHelpEditShortcut = ({ key, metaKey, shiftKey, altKey, ctrlKey }: ShortcutKey) =>
  key.toLowerCase() === 'e' && metaKey && !shiftKey && !altKey && !ctrlKey

/** Waits for a panel that offers the mode; a later request takes its place. */
export function requestHelpEdit(request: HelpEditRequest) {
  waiting = request
  sayOnWindow(HELP_EDIT_EVENT)
}

export function takeHelpEditRequest() {
  const request = waiting
  waiting = null
  return request
}

export const onHelpEditRequest = (listener: () => void) => onWindowEvent(HELP_EDIT_EVENT, listener)

export const editModeAfter = (request: HelpEditRequest, isOn: boolean) => request === 'on' || !isOn

export const announceHelpEditMode = (on: boolean) => sayOnWindow(HELP_EDIT_MODE_EVENT, on)

export const onHelpEditModeChange = (listener: (on: boolean) => void) =>
  onWindowEvent(HELP_EDIT_MODE_EVENT, (detail) => listener(detail === true))
