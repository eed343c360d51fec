/** What Voice Memos keeps for a title where nobody gave one: the recording's date and time. */
export const TIMESTAMP_TITLE = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}/
/** What Voice Memos shows for a title where nobody gave one. */
export const NEW_RECORDING_TITLE = /^New Recording(?:\s+\d+)?(?:\s+copy)?$/i
