import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { WritableIndex } from '../database/access.ts'
import { getRecordingLabelsByIds, setRecordingLabels } from '../database/labels.ts'
import { upsertTranscript } from '../database/machineTranscripts.ts'
import { listSavedTexts, saveText } from '../database/savedTexts.ts'
import { getTitleSuggestion, updateUserTitle } from '../database/titleSuggestions.ts'
import { withTransaction } from '../database/transaction.ts'
import { getTranscript } from '../database/transcripts.ts'
import { getTypedWords, setTypedWords } from '../database/typedWords.ts'
import { clearUserTranscript, updateUserTranscript } from '../database/userTranscripts.ts'
import { logger } from '../diagnostics/logger.ts'
import { isNewRecordingId } from '../shared/sourceIds.ts'
import { removeTakeFile, takeSidecarName } from './files.ts'
import { takeFilesIn } from './folder.ts'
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
    if (!note || !existsSync(join(takesFolder, takeSidecarName(note)))) continue
    takeTrackOver(index, note, recording)
    // Only now: until the words are stored, this file is what brings the next run here.
    removeTakeFile(takesFolder, takeSidecarName(note))
    logger.info('take.note_adopted', { recording, note })
    adopted.push(note)
  }
  return adopted
}

/**
 * The typed words stand above what was heard. Words that the user wrote on the recording itself stay as they are. What
 * else the user gave the track comes along, since nobody will see it there again.
 */
function takeTrackOver(index: WritableIndex, note: string, recording: string) {
  withTransaction(index, () => {
    // Stored by a process that was killed before it could remove the track; the user may have worked on it since.
    if (getTypedWords(index, recording)) return
    takeNameAndLabelsOver(index, note, recording)
    for (const { text, segments, savedAt } of listSavedTexts(index, note)) {
      saveText(index, recording, text, segments, savedAt)
    }

    const words = getTranscript(index, note)
    if (words?.status !== 'ready' || !words.segments.length) return
    setTypedWords(index, recording, words.segments)
    const heard = getTranscript(index, recording)
    if (heard?.userEdited) return
    // Over the machine's words they would be an edit of them, which a forced transcript may replace.
    clearUserTranscript(index, recording)
    updateUserTranscript(index, recording, words.segments, { speechKindIfNew: words.speechKind ?? 'lyrics' })
    if (heard) upsertTranscript(index, heard)
  })
}

function takeNameAndLabelsOver(index: WritableIndex, note: string, recording: string) {
  const name = getTitleSuggestion(index, note)
  const isNamed = getTitleSuggestion(index, recording)?.userEdited
  if (name?.userEdited && name.suggestedTitle && !isNamed) {
    updateUserTitle(index, recording, name.suggestedTitle)
  }
  const labels = getRecordingLabelsByIds(index, [note, recording])
  const given = labels.get(note)
  if (!given) return
  const tags = new Set([...given.tags, ...(labels.get(recording)?.tags ?? [])])
  setRecordingLabels(index, [{ ...given, sourceId: recording, tags: [...tags] }])
}
