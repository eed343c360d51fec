import type { ApiTranscript } from '#shared/apiRecording.ts'
import { wordsOf } from '../data/uiRecording.ts'
import type { ActionOf } from './libraryState.ts'

/** Shows words as the server has just stored them; null are none. */
export function transcriptAction(id: string, stored: ApiTranscript | null): ActionOf<'UPDATE_TRANSCRIPT'> {
  const { transcript, originalTranscript, transcriptUserEdited } = wordsOf(stored)
  return {
    type: 'UPDATE_TRANSCRIPT',
    id,
    transcript,
    originalTranscript,
    userEdited: transcriptUserEdited,
  }
}
