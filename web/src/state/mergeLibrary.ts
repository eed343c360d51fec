import type { UiRecording } from '../data/types.ts'
import { libraryReducer } from './libraryReducer.ts'
import type { ActionOf, LibraryState } from './libraryState.ts'

const byId = (recordings: readonly UiRecording[]) =>
  new Map(recordings.map((recording) => [recording.id, recording]))

/** The words stay as they are under the user's hands; the next refresh then sees that they are new. */
const withWordsOf = (own: UiRecording, sent: UiRecording): UiRecording => ({
  ...sent,
  transcript: own.transcript,
  originalTranscript: own.originalTranscript,
  transcriptUserEdited: own.transcriptUserEdited,
  transcriptMeta: own.transcriptMeta,
  transcribedAt: own.transcribedAt,
})

/**
 * The state after a refresh. Words that the user once edited here outlast it, unless the server has others since: their
 * next edit would overwrite those.
 */
export function mergeLibrary(
  state: LibraryState,
  sent: Omit<ActionOf<'MERGE_RECORDINGS'>, 'type'>,
  editedWordsId: string | null,
) {
  const known = byId(state.recordings)
  const own = editedWordsId === null ? undefined : known.get(editedWordsId)
  const recordings = own
    ? sent.recordings.map((recording) => (recording.id === own.id ? withWordsOf(own, recording) : recording))
    : sent.recordings
  const merged = libraryReducer(state, { type: 'MERGE_RECORDINGS', ...sent, recordings })

  const replaced = merged.recordings.filter(({ id, transcribedAt }) => {
    const before = known.get(id)
    return before?.transcriptUserEdited && before.transcribedAt !== transcribedAt
  })
  const sentById = replaced.length ? byId(sent.recordings) : new Map<string, UiRecording>()
  return replaced.reduce((next, { id }) => {
    const words = sentById.get(id)
    return words ? libraryReducer(next, transcriptAction(words)) : next
  }, merged)
}

/** Shows the words as the server has them. */
export const transcriptAction = ({
  id,
  transcript,
  originalTranscript,
  transcriptUserEdited,
}: Pick<UiRecording, 'id' | 'transcript' | 'originalTranscript' | 'transcriptUserEdited'>) =>
  ({
    type: 'UPDATE_TRANSCRIPT',
    id,
    transcript,
    originalTranscript,
    userEdited: transcriptUserEdited,
  }) as const
