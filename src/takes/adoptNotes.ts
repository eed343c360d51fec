import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import type { WritableIndex } from '../database/access.ts'
import { DEFAULT_RECORDING_LABELS, getRecordingLabelsByIds, setRecordingLabels } from '../database/labels.ts'
import { upsertTranscript } from '../database/machineTranscripts.ts'
import { handNoteImportOver } from '../database/noteImports.ts'
import { getRecordingState } from '../database/recordingState.ts'
import { keepText, listSavedTexts, saveText } from '../database/savedTexts.ts'
import { getTitleSuggestion, updateUserTitle } from '../database/titleSuggestions.ts'
import { withTransaction } from '../database/transaction.ts'
import { getTranscript } from '../database/transcripts.ts'
import { getTypedWords, setTypedWords } from '../database/typedWords.ts'
import { clearUserTranscript, updateUserTranscript } from '../database/userTranscripts.ts'
import { logger } from '../diagnostics/logger.ts'
import { UNCATEGORIZED } from '../shared/categories.ts'
import { isNewRecordingId } from '../shared/sourceIds.ts'
import { categoryTagsOf, mergeCategoryTags, tagsAfterEdit } from '../shared/tags.ts'
import { takeSidecarName } from './fileNames.ts'
import { removeTakeFile, takeFilesIn } from './folder.ts'
import { readTakeSidecar } from './sidecar.ts'

/**
 * A recording made on a words-only track takes the track over: its words, name and labels become the recording's own, and
 * the track leaves the library. Answers the tracks that did.
 */
export function adoptNotes(index: WritableIndex, takesFolder: string) {
  const adopted: string[] = []
  for (const recording of takeFilesIn(takesFolder)?.keys() ?? []) {
    if (!isNewRecordingId(recording)) continue
    const note = readTakeSidecar(takesFolder, recording)?.fromNote
    if (!note) continue
    const isListed = existsSync(join(takesFolder, takeSidecarName(note)))
    if (!isListed && !areWordsLeft(index, note, recording)) continue
    if (!takeTrackOver(index, note, recording)) continue
    // Only now: until the words are stored, this file is what brings the next run here.
    removeTakeFile(takesFolder, takeSidecarName(note))
    logger.info('take.note_adopted', { recording, note })
    adopted.push(note)
  }
  return adopted
}

/**
 * Without its file nobody sees the track's words. A snapshot holds the takes as they were a moment after the index, when the
 * recording may just have taken the track over.
 */
const areWordsLeft = (index: WritableIndex, note: string, recording: string) =>
  !getTypedWords(index, recording) && Boolean(getTranscript(index, note)?.text.trim())

/**
 * The typed words stand above what was heard. Words that the user wrote on the recording itself stay as they are, with the
 * typed ones among its saved texts. What else the user gave the track comes along, since nobody will see it there again.
 * False when the user has put the recording away by now: then the track stays, to be read and recorded again.
 */
const takeTrackOver = (index: WritableIndex, note: string, recording: string) =>
  withTransaction(index, () => {
    if (getRecordingState(index, recording) !== 'active') return false
    handNoteImportOver(index, note, recording)
    const words = getTranscript(index, note)
    const typed = getTypedWords(index, recording)
    // Stored by a process that was killed before it could remove the track; the user may have worked on it since.
    if (typed) {
      // A window that comes back late makes the track anew, and somebody may have gone on writing there.
      if (words?.text.trim() && !isDeepStrictEqual(words.segments, typed.segments)) {
        keepText(index, { ...words, sourceId: recording })
      }
      return true
    }
    takeNameOver(index, note, recording)
    takeLabelsOver(index, note, recording)
    const saved = listSavedTexts(index, recording)
    for (const { text, segments, savedAt } of listSavedTexts(index, note)) {
      const isSaved = saved.some((copy) => copy.text === text && copy.savedAt === savedAt)
      if (!isSaved) saveText(index, recording, text, segments, savedAt)
    }

    if (words?.status !== 'ready' || !words.segments.length) return true
    setTypedWords(index, recording, words.segments)
    const heard = getTranscript(index, recording)
    if (heard?.userEdited) {
      saveText(index, recording, words.text, words.segments)
      return true
    }
    // Over the machine's words they would be an edit of them, which a forced transcript may replace.
    clearUserTranscript(index, recording)
    updateUserTranscript(index, recording, words.segments, { speechKindIfNew: words.speechKind ?? 'lyrics' })
    if (heard) upsertTranscript(index, heard)
    return true
  })

function takeNameOver(index: WritableIndex, note: string, recording: string) {
  const name = getTitleSuggestion(index, note)
  if (!name?.userEdited || !name.suggestedTitle || getTitleSuggestion(index, recording)?.userEdited) return
  updateUserTitle(index, recording, name.suggestedTitle)
}

/** The track's note stands below the recording's own, once however often the takeover is cut off. */
function joinedNotes(own: string, given: string) {
  const note = given.trim()
  const isThere = !note || `\n${own}\n`.includes(`\n${note}\n`)
  return isThere ? own : `${own}\n${note}`.trim()
}

/** What the user has given the recording itself counts. */
function takeLabelsOver(index: WritableIndex, note: string, recording: string) {
  const labels = getRecordingLabelsByIds(index, [note, recording])
  const given = labels.get(note)
  if (!given) return
  const own = labels.get(recording) ?? DEFAULT_RECORDING_LABELS
  const tags = tagsAfterEdit(given.tags, [], own.tags)
  setRecordingLabels(index, [
    {
      sourceId: recording,
      category: own.category === UNCATEGORIZED ? given.category : own.category,
      tags: mergeCategoryTags(tags, categoryTagsOf(own.tags)),
      reviewed: own.reviewed || given.reviewed,
      rating: own.rating ?? given.rating,
      note: joinedNotes(own.note, given.note),
    },
  ])
}
