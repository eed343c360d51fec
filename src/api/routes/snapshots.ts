/*
 * Lists, saves, deletes and restores snapshots of the profile. A restore replaces the library
 * under a running server, so it goes by stages: refuse what can't work, mark the server as being
 * replaced, pause the background work, wait for what is under way, look once more, and only then
 * swap. The mark in server.replacedBy lasts for the whole wait and is taken off whatever the
 * outcome. Errors that the user can act on become 404 or 409 in answerRefusals, others a 500.
 */
import { existsSync } from 'node:fs'
import { setTimeout } from 'node:timers/promises'
import { endNotesReadings } from '../../apple-notes/syncAppleNotes.ts'
import { NewerLibraryError } from '../../database/open.ts'
import { isDriveAway } from '../../filesystem/driveAway.ts'
import { findRestorable, ProfileInUseError, restoreSnapshot } from '../../profile/restore.ts'
import { SnapshotNotFoundError, SnapshotTooNewError } from '../../profile/snapshotManifest.ts'
import {
  DEFAULT_SNAPSHOTS_DIR,
  deleteSnapshot,
  listSnapshots,
  saveSnapshot,
  snapshotsRoot,
} from '../../profile/snapshots.ts'
import { checkStartup } from '../../profile/startupVerdict.ts'
import { errorMessage } from '../../shared/errorMessage.ts'
import type { SnapshotList } from '../../shared/snapshots.ts'
import { awaitContainerSyncIdle } from '../../sync/syncCoordinator.ts'
import { getLaunchAgentStatus } from '../../watch/launchAgent.ts'
import { answerFailures } from '../answerFailures.ts'
import { holdLibrarySlice } from '../librarySlice.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'
import { takeInSavedTakes } from '../savedTakes.ts'
import { type Work, workInHand } from '../workInHand.ts'

const LOOK_AGAIN_MS = 50

function sendSnapshots({ response }: ApiCall) {
  const folder = snapshotsRoot()
  // The default folder isn't reported as missing; that is said only of a folder chosen in the
  // settings.
  const isFolderMissing = folder !== DEFAULT_SNAPSHOTS_DIR && (isDriveAway(folder) || !existsSync(folder))
  const list: SnapshotList = {
    folder,
    defaultFolder: DEFAULT_SNAPSHOTS_DIR,
    ...(isFolderMissing && { isFolderMissing }),
    snapshots: listSnapshots(folder),
  }
  sendJson(response, 200, list)
}

const isBeingSaved = (work: Work) => work === 'the change being saved'

/** What is only being saved is waited for. */
function refuseWhileBusy(call: ApiCall) {
  // The first other piece of work is the one named, so the order in which workInHand lists them
  // decides the message.
  const work = workInHand(call).find((work) => !isBeingSaved(work))
  if (!work) return false
  sendError(call.response, 409, `Wait for ${work} to finish (or cancel it), then restore.`, 'busy')
  return true
}

/** The watcher that starts at login has its own process, which nobody here can pause. It knows no home but the usual one. */
const isWatchedByAgent = () => !process.env.PELLUCRANE_HOME && getLaunchAgentStatus().loaded

/** What was asked for before a restore must be done first, or half of it would be lost. */
async function otherChangesEnd(call: ApiCall, deadline: number) {
  while (workInHand(call).some(isBeingSaved)) {
    // Ends as a 409 with the code "busy" by way of refusalOf. The limit is checked before each
    // pause, so the wait can run over by about one pause.
    if (performance.now() >= deadline) throw new ProfileInUseError()
    await setTimeout(LOOK_AGAIN_MS)
  }
}

async function restoreWhenQuiet(call: ApiCall, whenIdle: Promise<unknown> | undefined) {
  const { server, response, params } = call
  // One limit for all the waiting: with 5 seconds allowed and 3 spent on the background work, 2
  // are left for the rest.
  const deadline = performance.now() + server.restorePauseTimeoutMs
  // Resolves to false when time is up, and doesn't keep the process alive by itself.
  const late = setTimeout(server.restorePauseTimeoutMs, false, { ref: false })
  // Without a promise to wait for, the left side is true at once and wins even against a limit of
  // 0.
  if (!(await Promise.race([Promise.resolve(whenIdle).then(() => true), late]))) {
    const refusal =
      'The watcher is still finishing a take. Nothing was changed; try the restore again in a minute.'
    return sendError(response, 409, refusal, 'busy')
  }
  await otherChangesEnd(call, deadline)
  // All changes are refused meanwhile, and a file that iCloud doesn't deliver holds a pass up for half an hour.
  await Promise.race([awaitContainerSyncIdle(), late])
  // Looked at again, because work can have begun since the first look and the sync pass may have
  // run out of time rather than ended.
  if (refuseWhileBusy(call)) return
  const result = await restoreSnapshot(params.id ?? '')
  // A library that couldn't be opened may be a whole one again.
  server.startup = checkStartup()
  // Takes that the snapshot doesn't know have stayed.
  await takeInSavedTakes(server)
  sendJson(response, 200, result)
}

function refusalOf(error: unknown) {
  if (error instanceof SnapshotNotFoundError) return { status: 404 }
  if (error instanceof SnapshotTooNewError) return { status: 409, code: 'too_new' }
  // Null stands for an error that is no refusal; the caller throws it on.
  return error instanceof ProfileInUseError ? { status: 409, code: 'busy' } : null
}

const answerRefusals = (handle: Route['handle']) =>
  answerFailures(500, async (call) => {
    try {
      await handle(call)
    } catch (error) {
      const refusal = refusalOf(error)
      // Passed to the surrounding answerFailures, which answers with 500.
      if (!refusal) throw error
      sendError(call.response, refusal.status, errorMessage(error), refusal.code)
    }
  })

async function restore(call: ApiCall) {
  const { server, response, params } = call
  if (server.startup.kind === 'newer-profile') throw new NewerLibraryError()
  if (refuseWhileBusy(call)) return
  if (isWatchedByAgent()) {
    const refusal = 'The background watcher (LaunchAgent) is using this profile. Stop it, then restore.'
    return sendError(response, 409, refusal, 'watcher_agent')
  }
  // The result isn't used, only an error counts: a snapshot that can't be restored is refused
  // before anything is paused.
  findRestorable(params.id ?? '')
  // Nothing is awaited between the check for work and this line, so no other request can slip in
  // between them.
  server.replacedBy = 'restore'
  const letSliceWait = holdLibrarySlice()
  let paused: ReturnType<NonNullable<typeof server.hooks.pauseBackgroundWork>>
  try {
    paused = server.hooks.pauseBackgroundWork?.()
    endNotesReadings()
    await restoreWhenQuiet(call, paused?.whenIdle)
  } finally {
    // Changes are allowed again before the background work resumes, after a refusal as well as
    // after a restore.
    server.replacedBy = null
    letSliceWait()
    paused?.resume()
  }
}

export const snapshotRoutes: Route[] = [
  { method: 'GET', path: '/api/snapshots', handle: answerFailures(500, sendSnapshots) },
  {
    method: 'POST',
    path: '/api/snapshots',
    handle: answerFailures(500, async ({ response }) =>
      sendJson(response, 200, { snapshot: await saveSnapshot() }),
    ),
  },
  { method: 'POST', path: '/api/snapshots/:id/restore', handle: answerRefusals(restore) },
  {
    method: 'DELETE',
    path: '/api/snapshots/:id',
    handle: answerRefusals(async ({ response, params: { id = '' } }) => {
      // Its error for an unknown id becomes a 404 in answerRefusals.
      await deleteSnapshot(id)
      sendJson(response, 200, { ok: true })
    }),
  },
]
