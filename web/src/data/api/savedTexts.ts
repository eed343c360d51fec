import type { ApiTranscript } from '#shared/apiRecording.ts'
import { accept, readIfJson, recordingPath, request } from './requests.ts'

/** A copy of words the user wrote, kept before something took their place. */
export interface SavedText {
  /** Counted within its track. */
  n: number
  text: string
  savedAt: string
}

/** A track's copies, oldest first. */
export async function fetchSavedTexts(id: string): Promise<readonly SavedText[]> {
  const reply = await request(recordingPath(id, 'saved-texts'))
  const { texts } = ((await readIfJson(reply)) ?? {}) as { texts?: SavedText[] }
  return reply.ok && Array.isArray(texts) ? texts : []
}

/** The copy becomes the track's words again. Answers them. */
export async function restoreSavedText(id: string, n: number) {
  const reply = await request(recordingPath(id, `saved-texts/${n}/restore`), { method: 'POST' })
  const { transcript } = await accept<{ transcript: ApiTranscript }>(reply, {
    failed: "Couldn't restore the text.",
    read: readIfJson,
    isWhole: (answer) => Boolean(answer.transcript),
  })
  return transcript
}
