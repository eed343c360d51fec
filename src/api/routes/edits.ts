/*
 * Handles the requests that change a recording's title, words and labels, and the one that
 * suggests a trim without storing it. The edits check their input first, then read and write the
 * index inside one transaction, so that a check and the write that depends on it see the same
 * rows; the reply is sent afterwards. Edits of titles and words also leave notes on the server
 * object, an op number per recording and the state before an edit of words, which the undo
 * requests look up there.
 */
import { refreshNoteLinks } from '../../apple-notes/refreshNoteLinks.ts'
import { findTrimBounds, measureOverallLevels } from '../../audio/levels.ts'
import type { ReadableIndex, WritableIndex } from '../../database/access.ts'
import { getAnalysesByIds, getAnalysis } from '../../database/analyses.ts'
import {
  DEFAULT_RECORDING_LABELS,
  getRecordingLabelsByIds,
  setRecordingLabels,
  syncCategoryTags,
} from '../../database/labels.ts'
import { lastOpNumber } from '../../database/outbox.ts'
import { keepText } from '../../database/savedTexts.ts'
import {
  getTitleSuggestion,
  isUserTitle,
  updateUserTitle,
  withdrawUserTitle,
} from '../../database/titleSuggestions.ts'
import { withTransaction } from '../../database/transaction.ts'
import { getTranscript, hasUserWords } from '../../database/transcripts.ts'
import {
  readWordsBefore,
  resetUserTranscript,
  updateUserTranscript,
  withdrawTranscript,
} from '../../database/userTranscripts.ts'
import { transcriptFromRow } from '../../library/apiRecording.ts'
import { followFamilyTitles } from '../../library/followTitles.ts'
import { isGoneMemo, keepMemo } from '../../library/goneMemos.ts'
import { shownTitleFor } from '../../library/shownTitle.ts'
import { trimThresholdDbfs } from '../../settings/env.ts'
import type { TitleSuggestionRow } from '../../shared/displayTitle.ts'
import { sameWords } from '../../shared/sameWords.ts'
import { parseTranscriptSegments } from '../../shared/sentSegments.ts'
import { isWordsOnlyId } from '../../shared/sourceIds.ts'
import type { TranscriptSegment } from '../../shared/transcript.ts'
import { normalizeTrimMarkers } from '../../shared/trimWindow.ts'
import { readTakeSidecar } from '../../takes/sidecar.ts'
import { assessTranscriptQuality } from '../../transcription/transcriptQuality.ts'
import { cameWithName } from '../../voice-memos/memoNames.ts'
import { syncTitleToPhoneIfEnabled } from '../../voice-memos/renaming/titleSync.ts'
import type { VoiceMemoRecord } from '../../voice-memos/types.ts'
import { answerFailures } from '../answerFailures.ts'
import { readFieldsIfAny, readJsonFields } from '../bodies.ts'
import {
  forRecording,
  forTypedRecording,
  forWrittenRecording,
  RECORDING_NOT_FOUND,
  WORDS_CHANGED,
  withAudio,
} from '../forRecording.ts'
import { hasTrim, type LabelItem, labelItemsIn, labelPatches } from '../labelPatches.ts'
import { nameByWords } from '../nameByWords.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'
import { noteWordsEdit, undoWordsEdit } from '../undoWords.ts'

/** Changes what a recording is called, which its takes follow, and Voice Memos. */
function changeTitle(
  { server, response }: ApiCall,
  recording: VoiceMemoRecord,
  change: (index: WritableIndex) => TitleSuggestionRow | null,
) {
  const { sourceId, deviceId, title: sourceTitle } = recording
  // The change comes first, since the shown title is worked out from the row that it returns. When
  // the change throws, as refuseIfOther does, neither the phone sync nor the reply below is
  // reached.
  const { stored, title } = server.withIndex((index) =>
    withTransaction(index, () => {
      const stored = change(index)
      const title = shownTitleFor(recording, stored)
      // The callback gives a title just for the family whose id is this recording's sourceId, and
      // undefined for others.
      followFamilyTitles(index, (family) => (family === sourceId ? title : undefined), server.takes.folder)
      return { stored, title }
    }),
  )
  // Null both when no row is left and when the row has no original title. The reply then falls
  // back to the recording's own title.
  const originalTitle = stored?.originalTitle ?? null
  // Runs after the transaction, with the title as it now stands. That may be null, for example
  // after a withdrawal, and is then passed as an empty string.
  const phoneSync = syncTitleToPhoneIfEnabled({
    deviceId,
    sourceId,
    currentAppleTitle: sourceTitle,
    newTitle: title ?? '',
    additionalFindTitles: [originalTitle],
    previousTitle: sourceTitle,
    force: true,
  })
  sendJson(response, 200, {
    id: sourceId,
    title,
    suggestedTitle: stored?.suggestedTitle ?? null,
    originalTitle: originalTitle ?? sourceTitle,
    userEdited: stored?.userEdited ?? false,
    phoneSync,
  })
}

/** An undo takes back the title that it knows. One that was typed since then stands. */
function refuseIfOther(stored: TitleSuggestionRow | null, title: unknown) {
  // Both conditions must hold for a refusal. With a typed 'Quay' stored, ' Quay ' matches after
  // trimming and passes, while 'Pier' throws. A stored title that does not count as the user's
  // passes even if it differs. The error becomes a 400 through the wrapper in editRoutes.
  const isOther = stored?.suggestedTitle !== String(title).trim()
  if (isUserTitle(stored) && isOther) throw new Error('This title was changed somewhere else meanwhile.')
}

/**
 * Stores a title that the user typed. The same request serves as an undo when it carries
 * takesBack, the title that the page believes to be stored at that moment.
 */
const rename = forWrittenRecording(async (call, recording) => {
  const { sourceId, title: sourceTitle } = recording
  const { title: given, takesBack } = await readJsonFields(call.request)
  // A title that isn't a string becomes empty here, and so gets the same 400 as a blank one.
  const newTitle = typeof given === 'string' ? given.trim() : ''
  if (!newTitle) return sendError(call.response, 400, 'Body must include a non-empty title string')
  changeTitle(call, recording, (index) => {
    // Say an undo puts back 'A' and takes back 'B'. The first request finds 'B' and stores 'A'.
    // Its repeat finds 'A', which is no longer 'B', and would be refused if the check weren't
    // skipped for a title that is already in place.
    const stored = getTitleSuggestion(index, sourceId)
    // An undo whose answer got lost comes twice, and finds its title back already.
    if (takesBack !== undefined && stored?.suggestedTitle !== newTitle) refuseIfOther(stored, takesBack)
    // Noted before the write, and just when the present title isn't the user's. If the user types
    // 'A' and then 'B', the number from before 'A' stays, so that a withdrawal reaches back behind
    // both.
    if (!isUserTitle(stored)) call.server.opsBeforeTitles.set(sourceId, lastOpNumber(index))
    return updateUserTitle(index, sourceId, newTitle, sourceTitle)
  })
})

/** Takes back a title that the user typed, so that the recording is called as before. */
const withdrawTitle = forWrittenRecording(async (call, recording) => {
  const { sourceId } = recording
  const { title } = await readJsonFields(call.request)
  changeTitle(call, recording, (index) => {
    // Checked in the same transaction as the withdrawal, so no other title can get in between. A
    // throw here leaves the title as it is.
    refuseIfOther(getTitleSuggestion(index, sourceId), title)
    // Undefined when rename noted no number for this recording on this server object.
    const lastOp = call.server.opsBeforeTitles.get(sourceId)
    return withdrawUserTitle(index, sourceId, { cameWithName: cameWithName(recording), lastOp })
  })
})

/** What the user typed elsewhere since, on the phone or in another window. Machine words are kept behind an edit anyway. */
function unseenWords(
  index: ReadableIndex,
  sourceId: string,
  seen: readonly (readonly TranscriptSegment[])[],
) {
  // Null means that the save may go ahead. The caller passes both the words that the page started
  // from and those it now sends: a match with the second covers a save that arrives twice, where
  // the first one has already stored the new words.
  const stored = getTranscript(index, sourceId)
  if (!stored || !hasUserWords(stored)) return null
  return seen.some((words) => sameWords(words, stored.segments)) ? null : stored
}

/** What was typed exists nowhere else once other words take its place. */
function keepUserWords(index: WritableIndex, sourceId: string, next: readonly TranscriptSegment[]) {
  // Reads what is stored now, so it must run before the words are replaced or withdrawn. Blank
  // words and words that stay the same are not kept.
  const stored = getTranscript(index, sourceId)
  if (!stored || !hasUserWords(stored) || !stored.text.trim() || sameWords(next, stored.segments)) return
  keepText(index, stored)
}

/**
 * Stores the words as the user left them, where an empty list means that they are withdrawn. Words
 * typed elsewhere are answered with a 409 and stay stored, provided the page says which words it
 * knew.
 */
const saveWords = forTypedRecording(async ({ server, request, response }, recording) => {
  const { sourceId } = recording
  const body = await readJsonFields(request)
  const segments = parseTranscriptSegments(body)
  // An empty array is truthy and gets through, as it is the way to delete all words. What can't be
  // parsed ends here.
  if (!segments) return sendError(response, 400, 'Body must include a segments array of { t, text }')
  // Without knownSegments that can be parsed there is nothing to compare with, and the check for
  // unseen words is skipped.
  const known = parseTranscriptSegments({ segments: body.knownSegments })
  const text = segments.map((segment) => segment.text).join('\n')
  // A recording may have taken the track over by now: words that were stored here would be seen by nobody.
  const isGone = isWordsOnlyId(sourceId) && !readTakeSidecar(server.takes.folder, sourceId)
  if (isGone) return sendError(response, 404, RECORDING_NOT_FOUND)
  const { unseen, transcript, found } = server.withIndex((index) =>
    withTransaction(index, () => {
      // Read before anything is written, because this is the state that an undo of this edit goes
      // back to.
      const found = { before: readWordsBefore(index, sourceId), lastOp: lastOpNumber(index) }
      // Stands ahead of the writes, so that a refused save has changed nothing when it returns.
      const unseen = known && unseenWords(index, sourceId, [known, segments])
      if (unseen) return { unseen }
      // All of a song is selected and deleted by two keys, and whoever typed elsewhere knows nothing of this.
      if (!segments.length || body.keepReplaced === true) keepUserWords(index, sourceId, segments)
      // Withdrawing ends the transaction early. The reply then has no words, but the edit is still
      // noted below and can be undone.
      if (!segments.length) {
        withdrawTranscript(index, sourceId)
        return { transcript: null, found }
      }
      keepMemo(index, recording)
      const analysis = getAnalysis(index, sourceId)
      // An analysis that isn't ready lends no content style, and the words are then assessed with
      // null.
      const contentStyle = analysis?.status === 'ready' ? analysis.contentStyle : null
      const { speechKind } = assessTranscriptQuality({ text, sampleSeconds: 0, contentStyle })
      return {
        transcript: updateUserTranscript(index, sourceId, segments, { speechKindIfNew: speechKind }),
        found,
      }
    }),
  )
  // Sends the stored words along with the error, so that the page has what it didn't know of.
  // Returning here also means that no edit is noted.
  if (unseen) {
    return sendJson(response, 409, { error: WORDS_CHANGED, transcript: transcriptFromRow(unseen) })
  }
  // The id comes from the page, which sends it again to resetWords when the edit is to be undone.
  // Without one, the save goes through but can't be undone by id.
  if (typeof body.edit === 'string') noteWordsEdit(server, body.edit, { ...found, after: segments })
  // Nobody who types waits for that.
  void refreshNoteLinks({ recordingIds: [sourceId] }, server.withIndex)
  if (transcript) nameByWords(server, transcript)
  sendJson(response, 200, { id: sourceId, transcript: transcriptFromRow(transcript) })
})

/** Back to the machine's words, or to those that stood there before one edit. */
const resetWords = forWrittenRecording(async ({ server, request, response }, recording) => {
  // With an edit id this undoes that one edit, and without one it drops the user's words
  // altogether. A body is optional.
  const { sourceId } = recording
  const { edit: id, keepReplaced } = await readFieldsIfAny(request)
  // An id that isn't a string finds no edit either, and is refused below like an unknown one. It
  // must not fall through to the full reset.
  const edit = typeof id === 'string' ? server.wordsEdits.get(id) : undefined
  // The server was started anew since.
  if (id !== undefined && !edit) throw new Error('The words before it aren’t known any more.')
  const transcript = server.withIndex((index) =>
    withTransaction(index, () => {
      // The words that are about to return, or null for a full reset, where the user's words go
      // without others of theirs taking their place.
      const next = edit?.before.transcript ?? null
      // A memo that is gone would be gone from here, too, with the last of the user's words.
      const areLast = isGoneMemo(recording) && !(hasUserWords(next) && next?.text)
      // Must come before the reset or the undo, since keepUserWords reads the words that these
      // replace.
      if (keepReplaced === true || areLast) keepUserWords(index, sourceId, next?.segments ?? [])
      if (!edit) return resetUserTranscript(index, sourceId)
      return undoWordsEdit(index, sourceId, edit)
    }),
  )
  // Just an undo refreshes the note links and the name. A full reset skips both.
  if (edit) {
    void refreshNoteLinks({ recordingIds: [sourceId] }, server.withIndex)
    if (transcript) nameByWords(server, transcript)
  }
  sendJson(response, 200, { id: sourceId, transcript: transcriptFromRow(transcript) })
})

const NO_ITEMS =
  'items must be a non-empty array of { id, category?, tags?, reviewed?, rating?, note?, trimStartSeconds?, trimEndSeconds? }'

/**
 * Saves labels for several recordings at once, all or none: the patches are checked together
 * before the first is written, so one bad item refuses the whole request with a 400.
 */
const saveLabels = answerFailures(500, async ({ server, request, response }) => {
  const asked = labelItemsIn((await readJsonFields(request)).items)
  if (!asked.length) return sendError(response, 400, NO_ITEMS)
  // Just words-only ids and items with a trim need the recording itself, for its present id or its
  // duration. Other ids are used as they were sent.
  const recordings = await server.library.findAllWritten(
    asked.filter((item) => isWordsOnlyId(item.id) || hasTrim(item)).map(({ id }) => id),
  )
  const items = asked.map(
    (item): LabelItem => ({ ...item, id: recordings.get(item.id)?.sourceId ?? item.id }),
  )
  // Keyed by the recording's own sourceId, which is also the id that the items carry from here on.
  const durations = new Map(
    Array.from(recordings.values(), ({ sourceId, durationSeconds }) => [sourceId, durationSeconds]),
  )
  const ids = items.map(({ id }) => id)

  const saved = server.withIndex((index) =>
    withTransaction(index, () => {
      const before = getRecordingLabelsByIds(index, ids)
      // The duration is null when the recording wasn't looked up, wasn't found or has none.
      // Recordings without stored labels are checked against the defaults.
      const checked = labelPatches(items, (id) => ({
        durationSeconds: durations.get(id) ?? null,
        labels: before.get(id) ?? DEFAULT_RECORDING_LABELS,
      }))
      if (!checked.ok) return checked
      setRecordingLabels(index, checked.patches)

      // The page may not know yet what was heard since it last looked, and sends its tags without that.
      const retagged = checked.patches.filter(({ tags }) => tags).map(({ sourceId }) => sourceId)
      // Follows setRecordingLabels, as the tags just sent would otherwise overwrite what is synced
      // here.
      for (const { sourceId, status } of getAnalysesByIds(index, retagged).values()) {
        if (status === 'ready') syncCategoryTags(index, sourceId)
      }
      // Read once more after the sync, so that the reply includes the tags it may have added.
      const after = getRecordingLabelsByIds(index, ids)
      return { ok: true, items: ids.map((id) => ({ id, ...after.get(id) })) } as const
    }),
  )
  if (saved.ok) sendJson(response, 200, saved)
  else sendError(response, 400, saved.error)
})

const NOTHING_TO_TRIM = 'No meaningful silence to trim'

/**
 * Measures the audio and proposes markers. Finding nothing to trim is no failure: it is answered
 * with 200, a null suggestion and the reason.
 */
const suggestTrim = withAudio(async ({ response }, recording, audioPath) => {
  const refuse = (reason: string) => sendJson(response, 200, { ok: true, suggestion: null, reason })
  // An unknown duration counts as 0, and is then left out of the search for bounds instead of
  // being passed on as a length.
  const durationSeconds = recording.durationSeconds ?? 0
  const levels = await measureOverallLevels(audioPath)
  const bounds = findTrimBounds(levels, trimThresholdDbfs(), durationSeconds > 0 ? { durationSeconds } : {})
  if (!bounds) return refuse(NOTHING_TO_TRIM)
  const markers = normalizeTrimMarkers(durationSeconds, bounds.startSeconds, bounds.endSeconds)
  if (!markers.ok) return refuse(markers.error)
  const { trimStartSeconds, trimEndSeconds } = markers
  // Markers can be valid and still leave both ends where they are, which is no trim at all.
  if (trimStartSeconds === null && trimEndSeconds === null) return refuse(NOTHING_TO_TRIM)
  // Holds full bounds next to the markers. For 30 seconds with a start marker of 2 and no end
  // marker, startSeconds is 2 and endSeconds 30, while trimEndSeconds stays null.
  const suggestion = {
    startSeconds: trimStartSeconds ?? 0,
    endSeconds: trimEndSeconds ?? durationSeconds,
    trimStartSeconds,
    trimEndSeconds,
  }
  sendJson(response, 200, { ok: true, suggestion })
})

/**
 * Errors thrown while editing titles or words are answered with 400, and failures in measuring
 * audio with 500. saveLabels has its wrapper already.
 */
export const editRoutes: Route[] = [
  { method: 'PUT', path: '/api/recordings/labels', handle: saveLabels },
  { method: 'PUT', path: '/api/recordings/:id/title', handle: answerFailures(400, rename) },
  { method: 'POST', path: '/api/recordings/:id/title/reset', handle: answerFailures(400, withdrawTitle) },
  { method: 'PUT', path: '/api/recordings/:id/transcript', handle: answerFailures(400, saveWords) },
  { method: 'POST', path: '/api/recordings/:id/transcript/reset', handle: answerFailures(400, resetWords) },
  {
    method: 'POST',
    path: '/api/recordings/:id/trim-suggest',
    handle: answerFailures(500, forRecording(suggestTrim)),
  },
]
