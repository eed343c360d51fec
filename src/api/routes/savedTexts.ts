/*
 * Lists the earlier texts of a recording and puts one of them back as the user's words. A restore
 * reads the saved text, keeps the words it replaces and writes the new ones in a single
 * transaction. Links in notes and the name drawn from the words follow only after that has
 * succeeded.
 */
import { isDeepStrictEqual } from 'node:util'
import { refreshNoteLinks } from '../../apple-notes/refreshNoteLinks.ts'
import { getSavedText, listSavedTexts, saveText } from '../../database/savedTexts.ts'
import { withTransaction } from '../../database/transaction.ts'
import { getTranscript, hasUserWords } from '../../database/transcripts.ts'
import { updateUserTranscript } from '../../database/userTranscripts.ts'
import { transcriptFromRow } from '../../library/apiRecording.ts'
import { idNowOf } from '../forRecording.ts'
import { nameByWords } from '../nameByWords.ts'
import { sendError, sendJson, sendText } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'

async function sendSavedTexts({ server, response, params }: ApiCall) {
  const id = await idNowOf(server, params.id ?? '')
  const texts = server.withIndex((index) => listSavedTexts(index, id))
  sendJson(response, 200, { texts: texts.map(({ n, text, savedAt }) => ({ n, text, savedAt })) })
}

/** The copy stays, and the user's words that it takes the place of become the next one. */
async function restoreText({ server, response, params: { id: askedId = '', n = '' } }: ApiCall) {
  // Digits alone are a number here, so -1 or 1.5 is answered like an unknown path.
  if (!/^\d+$/.test(n)) return sendText(response, 404, 'Not Found')
  const id = await idNowOf(server, askedId)
  // One transaction for both writes, so the present words can't be overwritten without having been
  // kept.
  const transcript = server.withIndex((index) =>
    withTransaction(index, () => {
      const saved = getSavedText(index, id, Number(n))
      if (!saved) return null
      // A text saved without segments gets one for each line, all at 0: one\ntwo becomes two
      // segments.
      const segments = saved.segments.length
        ? saved.segments
        : saved.text.split('\n').map((text) => ({ t: 0, text }))
      // Read before the update below replaces it. Kept only if the user wrote it, it isn't blank
      // and it differs from what is restored, so restoring twice adds nothing.
      const now = getTranscript(index, id)
      // Chords and styles are the user's work too, though the text be the same.
      if (now && hasUserWords(now) && now.text.trim() && !isDeepStrictEqual(now.segments, segments)) {
        saveText(index, id, now.text, now.segments)
      }
      return updateUserTranscript(index, id, segments)
    }),
  )
  if (!transcript) return sendError(response, 404, 'That text is not here')
  // Not waited for, so the reply doesn't depend on how long the notes take.
  void refreshNoteLinks({ recordingIds: [id] }, server.withIndex)
  nameByWords(server, transcript)
  sendJson(response, 200, { id, transcript: transcriptFromRow(transcript) })
}

export const savedTextRoutes: Route[] = [
  { method: 'GET', path: '/api/recordings/:id/saved-texts', handle: sendSavedTexts },
  { method: 'POST', path: '/api/recordings/:id/saved-texts/:n/restore', handle: restoreText },
]
