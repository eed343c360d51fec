/*
 * Archives, restores and deletes recordings, and moves a take's file to the Trash. Requests for
 * several ids and for a single one meet in setState, which chooses what to write to the index; a
 * deletion goes on to deleteForGood, which lists the library first. Deleting stores a recording's
 * names beside its state where it has any, and restoring clears both, so the two are written in
 * one transaction. trashFile goes its own way, but marks the take with the same function.
 */
import { APP_DISPLAY_NAME } from '../../app/product.ts'
import type { WritableIndex } from '../../database/access.ts'
import { clearDeletedNamesBySourceIds, upsertDeletedNames } from '../../database/deletedNames.ts'
import { clearRecordingStates, setRecordingStates } from '../../database/recordingState.ts'
import { getTitleSuggestionsByIds } from '../../database/titleSuggestions.ts'
import { withTransaction } from '../../database/transaction.ts'
import { nameTombstoneFor } from '../../database/visibility.ts'
import { isInside } from '../../filesystem/inside.ts'
import { isGoneMemo } from '../../library/goneMemos.ts'
import { moveToTrash } from '../../runtime/moveToTrash.ts'
import { displayTitleFor } from '../../shared/displayTitle.ts'
import { isTakeId } from '../../shared/sourceIds.ts'
import type { LifecycleState } from '../../shared/syncOp.ts'
import { changeTakeSidecar } from '../../takes/folder.ts'
import { incrementTelemetryCounter } from '../../telemetry/counters.ts'
import type { VoiceMemoRecord } from '../../voice-memos/types.ts'
import { answerFailures } from '../answerFailures.ts'
import { readJsonFields } from '../bodies.ts'
import { forWholeRecording, RECORDING_NOT_FOUND } from '../forRecording.ts'
import { sendError, sendJson } from '../replies.ts'
import type { Route } from '../route.ts'
import type { ServerState } from '../serverState.ts'

const STATES: readonly LifecycleState[] = ['trashed', 'active', 'deleted']

/** Hides recordings for good, or until they get another name where they come from. */
function markDeletedWithNameTombstones(index: WritableIndex, recordings: readonly VoiceMemoRecord[]) {
  const ids = recordings.map(({ sourceId }) => sourceId)
  // State and names are stored together or not at all. trashFile calls this on its own and
  // deleteForGood from within a transaction, so withTransaction has to allow nesting.
  withTransaction(index, () => {
    setRecordingStates(index, ids, 'deleted')
    const titles = getTitleSuggestionsByIds(index, ids)
    upsertDeletedNames(
      index,
      recordings.flatMap((recording) => {
        // The title is the one the user sees, which may be their own and not the source's. Where
        // nameTombstoneFor gives nothing, flatMap adds no row, but the recording has already been
        // marked as deleted.
        const title = displayTitleFor(recording, titles.get(recording.sourceId))
        return nameTombstoneFor(recording, title) ?? []
      }),
    )
  })
}

async function deleteForGood(server: ServerState, ids: readonly string[]) {
  // Listed anew: a deletion holds only while the recording bears the name that it has now.
  const { byId } = await server.library.list()
  // Ids that aren't listed drop out here, and so do those that isGoneMemo picks out. Neither kind
  // gets into isFound, so both are hidden below without a name.
  const found = ids.flatMap((id) => byId.get(id) ?? []).filter((recording) => !isGoneMemo(recording))
  const isFound = new Set(found.map(({ sourceId }) => sourceId))
  // The outer transaction spans both groups, so a failure in the second also undoes the first.
  server.withIndex((index) =>
    withTransaction(index, () => {
      markDeletedWithNameTombstones(index, found)
      // What no source lists now must stay hidden should it come back, by whatever name.
      setRecordingStates(
        index,
        ids.filter((id) => !isFound.has(id)),
        'deleted',
      )
    }),
  )
}

async function setState(server: ServerState, ids: readonly string[], state: LifecycleState) {
  if (state === 'deleted') return deleteForGood(server, ids)
  if (state === 'trashed') {
    server.withIndex((index) => setRecordingStates(index, ids, 'trashed'))
    // Counted after the index has been written, so an archiving that throws isn't counted. Ids
    // that were archived already do count.
    return incrementTelemetryCounter('trashActions', ids.length)
  }
  server.withIndex((index) =>
    withTransaction(index, () => {
      // Restoring removes the stored state and doesn't write 'active'. The names go in the same
      // transaction, so none outlives the deletion it belonged to.
      clearRecordingStates(index, ids)
      clearDeletedNamesBySourceIds(index, ids)
    }),
  )
}

const setStates = answerFailures(500, async ({ server, request, response }) => {
  const body = await readJsonFields(request)
  // Anything but a non-empty string is dropped silently: ['memo-1', '', 5] goes on as ['memo-1'].
  // The request is refused only when nothing is left, or when ids isn't an array at all.
  const ids = Array.isArray(body.ids)
    ? body.ids.filter((id): id is string => typeof id === 'string' && id !== '')
    : []
  if (!ids.length) return sendError(response, 400, 'ids must be a non-empty array of strings')
  const state = STATES.find((known) => known === body.state)
  if (!state) return sendError(response, 400, "state must be 'trashed', 'active', or 'deleted'")
  await setState(server, ids, state)
  sendJson(response, 200, { ok: true, ids, state })
})

/**
 * Here an id that isn't listed is answered with 404, whereas the route for several ids also takes
 * ids that no source lists.
 */
const setStateOfOne = (state: LifecycleState) =>
  forWholeRecording(async ({ server, response }, { sourceId: id }) => {
    await setState(server, [id], state)
    sendJson(response, 200, { ok: true, id, state })
  })

const trashFile = answerFailures(500, async ({ server, response, params: { id = '' } }) => {
  if (!isTakeId(id)) {
    const refusal = `Only a take can be moved to the Trash. ${APP_DISPLAY_NAME} never changes your Voice Memos.`
    return sendError(response, 403, refusal)
  }
  const take = (await server.library.list()).byId.get(id)
  if (!take) return sendError(response, 404, RECORDING_NOT_FOUND)
  const path = await server.library.resolveAudio(take)
  // A take of another Mac plays from the folder they share, where its file is that Mac's.
  if (!path || !isInside(server.takes.folder, path)) return sendError(response, 404, 'Audio file not found')

  // Opened before the file goes, so that nothing goes while the index can't be had.
  await server.withIndex(async (index) => {
    // The move comes first: if it throws, neither the sidecar nor the index has been touched, and
    // the take stays listed with its file. It is awaited inside the callback because the index is
    // needed again afterwards.
    await moveToTrash(path)
    changeTakeSidecar(server.takes.folder, id, { inTrash: true })
    markDeletedWithNameTombstones(index, [take])
  })
  sendJson(response, 200, { ok: true, id: take.sourceId, state: 'deleted' })
})

export const lifecycleRoutes: Route[] = [
  { method: 'POST', path: '/api/recordings/state', handle: setStates },
  { method: 'POST', path: '/api/recordings/:id/trash', handle: setStateOfOne('trashed') },
  { method: 'POST', path: '/api/recordings/:id/restore', handle: setStateOfOne('active') },
  { method: 'POST', path: '/api/recordings/:id/delete', handle: setStateOfOne('deleted') },
  { method: 'POST', path: '/api/recordings/:id/trash-file', handle: trashFile },
]
