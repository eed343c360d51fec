/*
 * Answers the calls for a recording's saved texts, for syncing titles, and for the effects kept
 * per recording. Handlers check what the path or body gave them, do their database work inside
 * withIndex, and reply once that is done. Restoring a text is the one that changes several things
 * together: it swaps the transcript in one transaction, and only afterwards sees to the note links
 * and the name.
 */
import { isDeepStrictEqual } from 'node:util'
import { refreshNoteLinks } from '../../apple-notes/refreshNoteLinks.ts'
import { listRecordingEffects, writeRecordingEffects } from '../../database/recordingEffects.ts'
import { getSavedText, listSavedTexts, saveText } from '../../database/savedTexts.ts'
import { getTitleSuggestion } from '../../database/titleSuggestions.ts'
import { withTransaction } from '../../database/transaction.ts'
import { getTranscript, hasUserWords } from '../../database/transcripts.ts'
import { updateUserTranscript } from '../../database/userTranscripts.ts'
import { transcriptFromRow } from '../../library/apiRecording.ts'
import { isRecord } from '../../shared/isRecord.ts'
import { getTitleSyncStatusMap } from '../../voice-memos/renaming/titleQueue.ts'
import { pellucraneTitleFor, resyncPendingTitles } from '../../voice-memos/renaming/titleResync.ts'
import { syncTitleToPhoneIfEnabled } from '../../voice-memos/renaming/titleSync.ts'
import { answerFailures } from '../answerFailures.ts'
import { readFieldsIfAny } from '../bodies.ts'
import { forWholeRecording, idNowOf } from '../forRecording.ts'
import { nameByWords } from '../nameByWords.ts'
import { sendError, sendJson, sendText } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'

/**
 * The three fields are picked by name, so whatever else a row holds isn't sent. The n sent here is
 * the number that the restore path takes.
 */
async function sendSavedTexts({ server, response, params }: ApiCall) {
  const id = await idNowOf(server, params.id ?? '')
  const texts = server.withIndex((index) => listSavedTexts(index, id))
  sendJson(response, 200, { texts: texts.map(({ n, text, savedAt }) => ({ n, text, savedAt })) })
}

/** The copy stays, and the user's words that it takes the place of become the next one. */
async function restoreText({ server, response, params: { id: askedId = '', n = '' } }: ApiCall) {
  // Number would read an empty n as 0 and "1e3" as 1000, so anything but digits ends here, before
  // the index is opened.
  if (!/^\d+$/.test(n)) return sendText(response, 404, 'Not Found')
  const id = await idNowOf(server, askedId)
  const transcript = server.withIndex((index) =>
    withTransaction(index, () => {
      // The copy, the present words and the new transcript are handled in one transaction, so
      // nothing else can write between the reading and the replacing. Null leaves it without a
      // change and becomes the 404 below.
      const saved = getSavedText(index, id, Number(n))
      if (!saved) return null
      // A copy without segments is rebuilt from its lines, with every time at 0: "a\nb" becomes
      // two segments, "a" and "b", both with t 0.
      const segments = saved.segments.length
        ? saved.segments
        : saved.text.split('\n').map((text) => ({ t: 0, text }))
      // This must be read before the update below overwrites it. A recording without a transcript,
      // or with words that are blank or not the user's, is restored without a new copy being
      // saved.
      const now = getTranscript(index, id)
      // Chords and styles are the user's work too, though the text be the same.
      if (now && hasUserWords(now) && now.text.trim() && !isDeepStrictEqual(now.segments, segments)) {
        saveText(index, id, now.text, now.segments)
      }
      return updateUserTranscript(index, id, segments)
    }),
  )
  if (!transcript) return sendError(response, 404, 'That text is not here')
  // Nothing waits for the note links, so a slow refresh doesn't hold up the reply.
  void refreshNoteLinks({ recordingIds: [id] }, server.withIndex)
  nameByWords(server, transcript)
  sendJson(response, 200, { id, transcript: transcriptFromRow(transcript) })
}

const pushTitle = forWholeRecording(({ server, response }, recording) => {
  const { sourceId, deviceId, title: currentAppleTitle } = recording
  // There may be no stored suggestion. The title then comes from the recording itself, and the
  // original title passed on below is null.
  const stored = server.withIndex((index) => getTitleSuggestion(index, sourceId))
  const title = pellucraneTitleFor(recording, stored, { fallbackToAppleTitle: true })
  if (title === null) return sendError(response, 400, 'This recording has no title to sync yet.')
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

/**
 * The index and the library are handed over as functions, so the resync itself decides when to
 * open the one and list the other.
 */
const resyncTitles = answerFailures(500, async ({ server, response }) => {
  const report = await resyncPendingTitles(
    server.withIndex,
    async () => (await server.library.list()).records,
  )
  sendJson(response, 200, report)
})

function sendEffects({ server, response }: ApiCall) {
  sendJson(response, 200, { effects: server.withIndex(listRecordingEffects) })
}

async function saveEffects(call: ApiCall) {
  const { server, request, response } = call
  const { set, onlyMissing }: Record<string, unknown> = await readFieldsIfAny(request)
  // A call without a body has no set either, and ends here with a 400 before anything is written.
  if (!isRecord(set)) return sendError(response, 400, 'set must be an object of recording ids')
  // Only a literal true counts: "true" or 1 in the body is taken as false.
  server.withIndex((index) => writeRecordingEffects(index, set, { onlyMissing: onlyMissing === true }))
  // The effects are read again after the write, so the caller gets all that is stored now and not
  // just what it sent.
  sendEffects(call)
}

/** What a track has beside its words, title and labels. */
export const trackExtraRoutes: Route[] = [
  { method: 'GET', path: '/api/recordings/:id/saved-texts', handle: sendSavedTexts },
  { method: 'POST', path: '/api/recordings/:id/saved-texts/:n/restore', handle: restoreText },
  { method: 'POST', path: '/api/recordings/:id/sync-title', handle: pushTitle },
  { method: 'POST', path: '/api/titles/resync', handle: resyncTitles },
  {
    method: 'GET',
    path: '/api/titles/sync-status',
    handle: ({ response }) => sendJson(response, 200, { jobs: getTitleSyncStatusMap() }),
  },
  { method: 'GET', path: '/api/recording-effects', handle: sendEffects },
  { method: 'POST', path: '/api/recording-effects', handle: saveEffects },
]
