/*
 * Changes titles, notes which one is being edited, and keeps the state of the sync with the phone.
 * A rename by the user and a suggestion write the same title fields but set titleUserEdited to
 * opposite values.
 */
import { SYNCED_STORE_DEVICE_ID } from '#shared/sourceIds.ts'
import { type ActionOf, type Effects, updateEvery, updateRecording } from '../libraryState.ts'
import { withChanges } from '../withChanges.ts'

/**
 * A status that comes without an error clears the one before it.
 */
const phoneSync = ({ status, error = null }: Omit<ActionOf<'SET_PHONE_SYNC_STATUS'>, 'type'>) => ({
  phoneSyncStatus: status,
  phoneSyncError: error,
})

export const titles = {
  START_TITLE_EDIT: (state, { id }) => withChanges(state, { titleEditingId: id }),
  END_TITLE_EDIT: (state) => withChanges(state, { titleEditingId: null }),

  // Only a recording from the synced store is queued; the others keep their sync status.
  RENAME: (state, { id, title }) =>
    updateRecording(state, id, ({ sourceDeviceId }) => ({
      title,
      suggestedTitle: title,
      isUntitled: false,
      titleUserEdited: true,
      phoneSyncError: null,
      ...(sourceDeviceId === SYNCED_STORE_DEVICE_ID && { phoneSyncStatus: 'queued' }),
    })),

  WITHDRAW_TITLE: (state, { id, before }) => updateRecording(state, id, () => before),

  // Without a title, the suggestion is cleared and the shown title stays.
  APPLY_TITLE_SUGGESTION: (state, { id, title }) =>
    updateRecording(state, id, () => ({
      titleUserEdited: false,
      ...(title ? { title, suggestedTitle: title, isUntitled: false } : { suggestedTitle: null }),
    })),

  SET_PHONE_SYNC_STATUS: (state, job) => updateRecording(state, job.id, () => phoneSync(job)),
  SET_PHONE_SYNC_STATUSES(state, { jobs }) {
    // If two jobs name the same recording, the later one counts. Recordings without a job get no
    // change.
    const byId = new Map(jobs.map((job) => [job.id, phoneSync(job)]))
    return updateEvery(state, ({ id }) => byId.get(id) ?? {})
  },
} satisfies Partial<Effects>
