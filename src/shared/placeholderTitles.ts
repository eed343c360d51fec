/** What Voice Memos keeps where nobody gave a name: the recording's date and time … */
export const TIMESTAMP_TITLE = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}/
/** … and what it shows then. */
export const NEW_RECORDING_TITLE = /^New Recording(?:\s+\d+)?(?:\s+copy)?$/i
