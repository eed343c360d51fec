/*
 * Cuts a time range out of a recording and registers it as a recording of its own. The range is
 * parsed first, then the recording and its audio are resolved, and only then is the snippet made
 * and the library refreshed.
 */
import { getTitleSuggestion } from '../../database/titleSuggestions.ts'
import { shownTitleFor } from '../../library/shownTitle.ts'
import { makeSnippet } from '../../snippets/makeSnippet.ts'
import { answerFailures } from '../answerFailures.ts'
import { forWholeRecording, withAudio } from '../forRecording.ts'
import { sendError, sendJson } from '../replies.ts'
import type { Route } from '../route.ts'
import { clampShareRange, parseShareRange, type ShareRange } from '../shareRange.ts'

/** Makes a part of a recording a track of its own. */
const cutClip = (range: ShareRange) =>
  withAudio(async ({ server, response }, recording, audioPath) => {
    const { sourceId, recordedAt, durationSeconds } = recording
    // Only here is the length known, so a range that parsed well can still be shortened: 4 to 600
    // in a recording of 8 seconds becomes 4 to 8.
    const { startSeconds, endSeconds } = clampShareRange(range, durationSeconds)
    const { snippet, title, streamCopied, inheritedSegments } = await server.withIndex((index) => {
      const title = shownTitleFor(recording, getTitleSuggestion(index, sourceId))
      return makeSnippet(index, { sourceId, title, audioPath, recordedAt }, startSeconds, endSeconds)
    })
    // Must come before the reply, so that a client can ask for the new id at once.
    server.library.refresh()
    const { sourceId: id, createdAt } = snippet
    // The bounds come from the stored snippet, not from the request.
    const cut = { startSeconds: snippet.startSeconds, endSeconds: snippet.endSeconds }
    sendJson(response, 200, { ok: true, id, title, ...cut, createdAt, streamCopied, inheritedSegments })
  })

const answerClip = answerFailures(500, (call) => {
  const range = parseShareRange(call.url.searchParams)
  // The handler is built for each request because it closes over that request's range.
  if (range.kind === 'range') return forWholeRecording(cutClip(range))(call)
  const missing = 'startSeconds and endSeconds are required to cut a snippet'
  sendError(call.response, 400, range.kind === 'none' ? missing : range.error)
})

export const clipRoutes: Route[] = [
  { method: 'POST', path: '/api/recordings/:id/snippet', handle: answerClip },
]
