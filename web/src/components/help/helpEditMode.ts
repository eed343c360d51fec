import { HELP_EDIT_EVENT, HELP_EDIT_MODE_EVENT, onWindowEvent, sayOnWindow } from '../../data/windowEvents.ts'
import { isCommandKey } from '../../lib/isCommandKey.ts'

/** What the app's frame, the help panel and the setup words agree by on whether help can be edited. */
export type HelpEditRequest = 'on' | 'toggle'

let waiting: HelpEditRequest | null = null

export const isHelpEditShortcut = (event: Parameters<typeof isCommandKey>[0]) => isCommandKey(event, 'e')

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
