/*
 * Lists song groups, changes them one at a time, and runs the grouping of the whole library on
 * request. Changes to one group end in sendGroup, which turns a missing group into a 404, so the
 * handlers don't look for it beforehand.
 */
import type { ServerResponse } from 'node:http'
import {
  getSongGroup,
  listSongGroups,
  replaceSongGroupMembers,
  updateSongGroupName,
  updateSongGroupStatus,
} from '../../database/songGroups.ts'
import { withTransaction } from '../../database/transaction.ts'
import { runRefreshSuggestedGroupsForLibrary } from '../../grouping/refreshLibrary.ts'
import { isTextList } from '../../shared/isTextList.ts'
import type { SongGroup, SongGroupStatus } from '../../shared/songGroup.ts'
import { incrementTelemetryCounter } from '../../telemetry/counters.ts'
import { answerFailures } from '../answerFailures.ts'
import { readJsonFields } from '../bodies.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'

/**
 * Relies on the database functions returning null for an id that they don't find.
 */
function sendGroup(response: ServerResponse, group: SongGroup | null) {
  if (group) sendJson(response, 200, { group })
  else sendError(response, 404, 'Group not found')
}

const setStatus =
  (status: SongGroupStatus): Route['handle'] =>
  ({ server, response, params: { id = '' } }) =>
    sendGroup(
      response,
      server.withIndex((index) => updateSongGroupStatus(index, id, status)),
    )

const rename = answerFailures(400, async ({ server, request, response, params: { id = '' } }) => {
  const { name } = await readJsonFields(request)
  // Trimmed just for this check. The name goes on as it was sent.
  if (typeof name !== 'string' || !name.trim()) {
    return sendError(response, 400, 'name must be a non-empty string')
  }
  sendGroup(
    response,
    server.withIndex((index) => updateSongGroupName(index, id, name)),
  )
})

/** All members then count as added by the user, also those that the app had suggested. */
const replaceMembers = answerFailures(400, async ({ server, request, response, params: { id = '' } }) => {
  const { memberIds } = await readJsonFields(request)
  if (!isTextList(memberIds)) return sendError(response, 400, 'memberIds must be an array of strings')
  const group = server.withIndex((index) =>
    withTransaction(index, () => {
      // Must be read before the replacement, which would otherwise lose the similarities. If 'a'
      // had 0.5 and the user sends 'a' and 'new', 'a' keeps 0.5 and 'new' gets null. An unknown
      // group yields an empty list here and a 404 at the end.
      const before = getSongGroup(index, id)?.members ?? []
      const similarities = new Map(before.map(({ sourceId, similarity }) => [sourceId, similarity]))
      return replaceSongGroupMembers(
        index,
        id,
        memberIds.map((sourceId) => ({
          sourceId,
          similarity: similarities.get(sourceId) ?? null,
          addedBy: 'user',
        })),
      )
    }),
  )
  sendGroup(response, group)
})

/**
 * Leaves dismissed groups out, both for the plain list and for the answer to a refresh.
 */
const listGroups = ({ server }: ApiCall) =>
  server.withIndex((index) => listSongGroups(index, { status: ['suggested', 'confirmed'] }))

/** A grouping that fails has been logged, and leaves the groups as they were. */
const refresh = answerFailures(500, async (call) => {
  const result = await runRefreshSuggestedGroupsForLibrary(call.server.withIndex)
  // Counts a run that gave no result as well, but not one that threw.
  incrementTelemetryCounter('regroupRuns')
  // No result means that the grouping failed, which is answered as nothing removed and nothing
  // created.
  const { removed, created } = result ?? { removed: 0, created: 0 }
  // The groups are read after the run, so the window gets the new state without asking again.
  sendJson(call.response, 200, { ok: true, removed, created, groups: listGroups(call) })
})

export const groupRoutes: Route[] = [
  {
    method: 'GET',
    path: '/api/groups',
    handle: (call) => sendJson(call.response, 200, { groups: listGroups(call) }),
  },
  { method: 'POST', path: '/api/groups/refresh', handle: refresh },
  { method: 'POST', path: '/api/groups/:id/confirm', handle: setStatus('confirmed') },
  { method: 'POST', path: '/api/groups/:id/dismiss', handle: setStatus('dismissed') },
  { method: 'PATCH', path: '/api/groups/:id', handle: rename },
  { method: 'PUT', path: '/api/groups/:id/members', handle: replaceMembers },
]
