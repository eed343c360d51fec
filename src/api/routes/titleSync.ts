/*
 * Answers three requests about carrying titles to the phone: push one recording's title, resync
 * the pending ones of the whole library, and report the sync jobs. Stored titles come from the
 * index, current ones from the library.
 */
import { getTitleSuggestion } from '../../database/titleSuggestions.ts'
import { getTitleSyncStatusMap } from '../../voice-memos/renaming/titleQueue.ts'
import { pellucraneTitleFor, resyncPendingTitles } from '../../voice-memos/renaming/titleResync.ts'
import { syncTitleToPhoneIfEnabled } from '../../voice-memos/renaming/titleSync.ts'
import { answerFailures } from '../answerFailures.ts'
import { forWholeRecording } from '../forRecording.ts'
import { sendError, sendJson } from '../replies.ts'
import type { Route } from '../route.ts'

const pushTitle = forWholeRecording(({ server, response }, recording) => {
  const { sourceId, deviceId, title: currentAppleTitle } = recording
  const stored = server.withIndex((index) => getTitleSuggestion(index, sourceId))
  // The fallback lets a recording without a stored title be pushed under the one it has. Null ends
  // in a 400 before any sync is tried.
  const title = pellucraneTitleFor(recording, stored, { fallbackToAppleTitle: true })
  if (title === null) return sendError(response, 400, 'This recording has no title to sync yet.')
  // The current title also goes in as the previous one, and the original is null when nothing is
  // stored.
  const phoneSync = syncTitleToPhoneIfEnabled({
    deviceId,
    sourceId,
    currentAppleTitle,
    newTitle: title,
    additionalFindTitles: [stored?.originalTitle ?? null],
    previousTitle: currentAppleTitle,
    force: true,
  })
  sendJson(response, 200, { id: sourceId, title, phoneSync })
})

const resyncTitles = answerFailures(500, async ({ server, response }) => {
  // The listing is passed as a function, so the library is read only when the resync calls it.
  const report = await resyncPendingTitles(
    server.withIndex,
    async () => (await server.library.list()).records,
  )
  sendJson(response, 200, report)
})

export const titleSyncRoutes: Route[] = [
  { method: 'POST', path: '/api/recordings/:id/sync-title', handle: pushTitle },
  { method: 'POST', path: '/api/titles/resync', handle: resyncTitles },
  {
    method: 'GET',
    path: '/api/titles/sync-status',
    handle: ({ response }) => sendJson(response, 200, { jobs: getTitleSyncStatusMap() }),
  },
]
