import { titleFieldsOf } from '../../data/titleFields.ts'
import { recordingNowOf, trackKey } from '../../data/trackKey.ts'
import type { UiRecording } from '../../data/types.ts'
import type { ActionOf, Effects, LibraryState } from '../libraryState.ts'
import { sameValue, withChanges } from '../withChanges.ts'
import { stopped } from './playback.ts'

const loaded = ({
  sourceLabel,
  withAudioCount,
  totalAudioBytes,
  totalAudioBytesLabel,
  analyzedCount,
  notListedCount,
}: ActionOf<'LOAD_SUCCESS' | 'MERGE_RECORDINGS'>): Partial<LibraryState> => ({
  sourceLabel,
  withAudioCount,
  totalAudioBytes,
  totalAudioBytesLabel,
  analyzedCount,
  notListedCount,
  loadStatus: 'ready',
  loadError: null,
})

/**
 * What the server sends, which knows of every edit by now, but not the words under the user's hands. A style or role that
 * the user set stays only here.
 */
function withOwnEdits(known: UiRecording, sent: UiRecording, isEditingWords: boolean): UiRecording {
  const { contentStyle, contentStyleSource, suggestedRole, roleSource } = known.classification
  const ownStyle = contentStyleSource === 'user' && { contentStyle }
  return {
    ...sent,
    ...ownStyle,
    ...(isEditingWords && {
      transcript: known.transcript,
      originalTranscript: known.originalTranscript,
      transcriptUserEdited: known.transcriptUserEdited,
      transcriptMeta: known.transcriptMeta,
      transcribedAt: known.transcribedAt,
    }),
    classification: {
      ...sent.classification,
      ...(ownStyle && { ...ownStyle, contentStyleSource }),
      ...(roleSource === 'user' && { suggestedRole, roleSource }),
    },
  }
}

/**
 * A recording that is being processed gets all that comes of it at once. Only a name that a user gave it shows before: that of
 * a take follows its song's, and an undo must know what it was called.
 */
const whileProcessed = (known: UiRecording, sent: UiRecording): UiRecording => ({
  ...known,
  ...(sent.titleUserEdited && titleFieldsOf(sent)),
})

export const loading = {
  LOAD_START: (state) => withChanges(state, { loadStatus: 'loading', loadError: null }),
  LOAD_ERROR: (state, { message }) => withChanges(state, { loadStatus: 'error', loadError: message }),

  /** The server's list is the whole truth: it comes after a request that failed, too. */
  LOAD_SUCCESS: (state, action) =>
    withChanges(state, {
      ...loaded(action),
      recordings: action.recordings,
      removedIds: [],
      selectedIds: [],
      activeRecordingId: null,
      playback: stopped(state.playback),
    }),

  /** A refresh in the background takes nothing out of the user's hands. */
  MERGE_RECORDINGS(state, action) {
    const known = new Map(state.recordings.map((recording) => [recording.id, recording]))
    const removed = new Set(state.removedIds)
    const recordings = action.recordings
      .filter(({ id }) => !removed.has(id))
      .map((sent) => {
        const own = known.get(sent.id)
        if (!own || own === sent) return sent
        if (own.id === state.titleEditingId) return own
        const merged =
          own.processingState === 'analyzing'
            ? whileProcessed(own, sent)
            : withOwnEdits(own, sent, trackKey(own) === action.editedWordsId)
        return sameValue(own, merged) ? own : merged
      })

    // What is being typed on a track that was removed elsewhere would be out of the user's reach.
    const edited = recordingNowOf(state.recordings, action.editedWordsId ?? null)
    if (edited && !removed.has(edited.id) && !recordingNowOf(recordings, trackKey(edited))) {
      recordings.splice(state.recordings.indexOf(edited), 0, edited)
    }

    const listed = new Set(recordings.map(({ id }) => id))
    const sentIds = new Set(action.recordings.map(({ id }) => id))
    const isListed = (id: string | null) => id !== null && listed.has(id)
    return withChanges(state, {
      ...loaded(action),
      recordings,
      removedIds: state.removedIds.filter((id) => sentIds.has(id)),
      selectedIds: state.selectedIds.filter(isListed),
      activeRecordingId: recordingNowOf(recordings, state.activeRecordingId)?.id ?? null,
      titleEditingId: recordingNowOf(recordings, state.titleEditingId)?.id ?? state.titleEditingId,
      playback: isListed(state.playback.recordingId) ? state.playback : stopped(state.playback),
    })
  },
} satisfies Partial<Effects>
