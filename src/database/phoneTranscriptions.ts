import type { ReadableIndex, WritableIndex } from './access.ts'

/** `no_words`: this Mac heard none, or the user had written their own meanwhile. */
export type PhoneTranscriptionOutcome = 'published' | 'no_words' | 'failed'

/** The phone's recordings whose words this Mac has written down anew, or tried to. */
export const listPhoneTranscribedIds = (index: ReadableIndex) =>
  new Set(index.prepare<[], string>('SELECT source_id FROM phone_transcriptions').pluck().all())

export function markPhoneTranscribed(
  index: WritableIndex,
  sourceId: string,
  outcome: PhoneTranscriptionOutcome,
) {
  index
    .prepare(
      'INSERT OR REPLACE INTO phone_transcriptions (source_id, outcome, attempted_at) VALUES (?, ?, ?)',
    )
    .run(sourceId, outcome, new Date().toISOString())
}

/** Whether the first pass has counted how many of the phone's recordings waited for it. */
export const phoneCatchUpCounted = (index: ReadableIndex) =>
  Boolean(
    index
      .prepare<[], string | null>(
        'SELECT phone_transcripts_caught_up_at FROM sync_publish_state WHERE id = 1',
      )
      .pluck()
      .get(),
  )

export function markPhoneCatchUpCounted(index: WritableIndex) {
  index
    .prepare(
      `INSERT INTO sync_publish_state (id, phone_transcripts_caught_up_at) VALUES (1, ?)
       ON CONFLICT (id) DO UPDATE SET phone_transcripts_caught_up_at = excluded.phone_transcripts_caught_up_at`,
    )
    .run(new Date().toISOString())
}
