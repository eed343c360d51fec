/** Each opens its pane of System Settings. */
export const FULL_DISK_ACCESS_PANE =
  'x-apple.systempreferences:com.apple.preference.security?Privacy_AllFiles'
export const AUTOMATION_PANE = 'x-apple.systempreferences:com.apple.preference.security?Privacy_Automation'
export const MICROPHONE_PANE = 'x-apple.systempreferences:com.apple.preference.security?Privacy_Microphone'
/**
 * Not a privacy list like the others: this opens the Sound pane, and the part after the question
 * mark asks for its input side.
 */
export const SOUND_INPUT_PANE = 'x-apple.systempreferences:com.apple.Sound-Settings.extension?input'
