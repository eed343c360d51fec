/*
 * Changes a recording's transcript and puts it back, with originalTranscript as the text to return
 * to.
 */
import { type Effects, updateRecording } from '../libraryState.ts'

export const words = {
  /** The first edit keeps the machine's words to go back to. */
  UPDATE_TRANSCRIPT: (state, { id, transcript, originalTranscript, userEdited = true }) =>
    updateRecording(state, id, (recording) => ({
      transcript,
      originalTranscript: originalTranscript ?? (transcript && (recording.originalTranscript ?? transcript)),
      transcriptUserEdited: userEdited,
    })),

  RESET_TRANSCRIPT: (state, { id, transcript }) =>
    updateRecording(state, id, ({ originalTranscript }) => {
      // A transcript sent along wins over the kept one and also becomes the new original; with
      // neither, the original stays as it was.
      const restored = transcript ?? originalTranscript
      return {
        transcript: restored,
        originalTranscript: restored ?? originalTranscript,
        transcriptUserEdited: false,
      }
    }),
} satisfies Partial<Effects>
