/** Each opens its pane of System Settings. */
export const FULL_DISK_ACCESS_PANE =
  'x-apple.systempreferences:com.apple.preference.security?Privacy_AllFiles'
export const MICROPHONE_PANE = 'x-apple.systempreferences:com.apple.preference.security?Privacy_Microphone'
export const SOUND_INPUT_PANE = 'x-apple.systempreferences:com.apple.Sound-Settings.extension?input'
