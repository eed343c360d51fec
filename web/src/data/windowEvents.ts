/** What the parts of the window tell each other, and what the desktop shell tells the page. */
export const TOGGLE_HELP_EVENT = 'pellucrane:toggle-help'
export const START_OVER_EVENT = 'pellucrane:start-over'
export const ABOUT_EVENT = 'pellucrane:about'
export const SETTINGS_EVENT = 'pellucrane:settings'
export const PROCESS_LIBRARY_EVENT = 'pellucrane:process-library'
export const TUNER_EVENT = 'pellucrane:tuner'
export const NEW_RECORDING_EVENT = 'pellucrane:new-recording'
export const CONTACT_SUPPORT_EVENT = 'pellucrane:contact-support'
export const SETTINGS_SAVED_EVENT = 'pellucrane:settings-saved'
/** The profile is another one, and the window is about to begin anew. */
export const RESTORED_EVENT = 'pellucrane:restored'
export const SETTINGS_TAB_EVENT = 'pellucrane:settings-tab'
export const SETTINGS_TAB_SHOWN_EVENT = 'pellucrane:settings-tab-shown'
export const SETUP_PREVIEW_EVENT = 'pellucrane:setup-preview'
export const SHOW_TOUR_EVENT = 'pellucrane:show-tour'
export const FIRST_USE_STEP_SHOWN_EVENT = 'pellucrane:first-use-step-shown'
export const HELP_EDIT_EVENT = 'pellucrane:help-edit'
/** The only one with a detail: whether the mode is on. */
export const HELP_EDIT_MODE_EVENT = 'pellucrane:help-edit-mode'

export function sayOnWindow(name: string, detail?: unknown) {
  window.dispatchEvent(new CustomEvent(name, { detail }))
}

/** Listens until the answered function is called. */
export function onWindowEvent(name: string, listener: (detail: unknown) => void) {
  const hear = (event: Event) => listener(event instanceof CustomEvent ? event.detail : undefined)
  window.addEventListener(name, hear)
  return () => window.removeEventListener(name, hear)
}
