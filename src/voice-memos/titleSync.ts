export interface TitlePushRequest {
  /** The source that lists the recording. */
  deviceId: string
  sourceId: string
  currentAppleTitle: string | null
  newTitle: string
  /** Other names that Voice Memos may show the recording under. */
  additionalFindTitles?: readonly (string | null)[]
  previousTitle?: string | null
  force?: boolean
  fromBatch?: boolean
}

export interface TitlePushOutcome {
  result: 'skipped_disabled'
}

/**
 * Would carry a title into Voice Memos, and with iCloud to the phone. Switched off: Voice Memos can only be renamed in
 * through its window, which takes the keyboard away from the user.
 */
export const syncTitleToPhoneIfEnabled = (_request: TitlePushRequest): TitlePushOutcome => ({
  result: 'skipped_disabled',
})
