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
  result:
    | 'skipped_disabled'
    | 'skipped_not_synced_store'
    | 'skipped_same_title'
    | 'skipped_batch_unverified'
    | 'skipped_no_find_title'
    | 'queued'
    | 'synced'
    | 'failed'
  error?: string
}

/**
 * Would carry a title into Voice Memos, and with iCloud to the phone, by way of the queue (titleQueue.ts). Switched off:
 * Voice Memos can only be renamed in through its window, which takes the keyboard away from the user.
 */
export const syncTitleToPhoneIfEnabled = (_request: TitlePushRequest): TitlePushOutcome => ({
  result: 'skipped_disabled',
})
