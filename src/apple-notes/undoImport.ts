import type { ReadableIndex, WritableIndex } from '../database/access.ts'
import { getAppleNote } from '../database/appleNotes.ts'
import { DEFAULT_RECORDING_LABELS, getRecordingLabelsByIds } from '../database/labels.ts'
import {
  listLiveNoteImports,
  type NoteImportRow,
  settleNoteImport,
  stampNoteImportUndone,
} from '../database/noteImports.ts'
import { getRecordingState, getRecordingStates, setRecordingStates } from '../database/recordingState.ts'
import { listSavedTexts } from '../database/savedTexts.ts'
import { getTitleSuggestion } from '../database/titleSuggestions.ts'
import { withTransaction } from '../database/transaction.ts'
import { getTranscript, textOf } from '../database/transcripts.ts'
import { namesIn } from '../filesystem/namesIn.ts'
import { displayTitleFor } from '../shared/displayTitle.ts'
import {
  type ImportBatchChanges,
  LOST_IN_NOTES,
  RECORDED_ON,
  type UndoImportResult,
} from '../shared/notesImport.ts'
import { isNewRecordingId, isWordsOnlyId } from '../shared/sourceIds.ts'
import { isCategoryTag } from '../shared/tags.ts'
import type { TranscriptSegment } from '../shared/transcript.ts'
import { sourceIdFromSidecar, takeSidecarName } from '../takes/fileNames.ts'
import { removeTakeFile } from '../takes/folder.ts'
import { readTakeSidecar } from '../takes/sidecar.ts'
import { noteWords, wordsHash } from './noteWords.ts'

const TAG_CHANGES = new Map([
  ['keepers', 'Kept'],
  ['keep', 'Kept'],
  ['hold', 'Held'],
])

/** The tracks whose words a recording is about to take over: it's being made, or has just been. */
function tracksRecordedOn(index: ReadableIndex, takesFolder: string) {
  const names = namesIn(takesFolder)
  // Every track would count as recorded on, and its import as settled.
  if (!names) throw new Error(`The folder of your takes can’t be read: ${takesFolder}`)
  const ids = names.flatMap((name) => sourceIdFromSidecar(name) ?? [])
  const recordings = ids.filter(isNewRecordingId)
  const states = getRecordingStates(index, recordings)
  const active = recordings.filter((id) => !states.has(id))
  return new Set(active.map((id) => readTakeSidecar(takesFolder, id)?.fromNote))
}

/** Imported words have neither chords nor styles, and a copy that the user saved may be all that is left of an edit. */
function isEdited(index: ReadableIndex, { sourceId, importedHash }: NoteImportRow) {
  const versions: { segments: readonly TranscriptSegment[] }[] = [
    getTranscript(index, sourceId) ?? { segments: [] },
    ...listSavedTexts(index, sourceId),
  ]
  return versions.some(
    ({ segments }) =>
      wordsHash(textOf(segments)) !== importedHash || segments.some((line) => line.chords || line.marks),
  )
}

/** What became of the note since its import: when it was deleted or changed, the track alone may have its words. */
function changeInNotes(index: ReadableIndex, { noteId, importedHash }: NoteImportRow) {
  const [gone, changed] = LOST_IN_NOTES
  const note = getAppleNote(index, noteId)
  if (!note) return gone
  return wordsHash(noteWords(note)) !== importedHash && changed
}

/** What the user did to an imported track, in the words they read. */
function changesOf(index: ReadableIndex, takesFolder: string, row: NoteImportRow) {
  const { sourceId, importedTitle } = row
  if (!isWordsOnlyId(sourceId)) return [RECORDED_ON]
  // Nothing is left to lose.
  if (getRecordingState(index, sourceId) === 'deleted') return []
  const sidecar = readTakeSidecar(takesFolder, sourceId)
  if (!sidecar) return [RECORDED_ON]
  const title = displayTitleFor(sidecar, getTitleSuggestion(index, sourceId)) ?? ''
  const { tags, rating, note } =
    getRecordingLabelsByIds(index, [sourceId]).get(sourceId) ?? DEFAULT_RECORDING_LABELS
  return [
    isEdited(index, row) && 'text edited',
    title.trim() !== importedTitle.trim() && 'renamed',
    ...tags
      .filter((tag) => !isCategoryTag(tag))
      .map((tag) => TAG_CHANGES.get(tag.toLowerCase()) ?? `tagged ${tag}`),
    rating !== null && 'rated',
    note.trim() !== '' && 'noted',
    changeInNotes(index, row),
  ].filter((change) => typeof change === 'string')
}

/** The tracks of a batch that are still as imported, and the others with what has changed. */
export function batchChanges(index: ReadableIndex, takesFolder: string, batchId: string) {
  const result: ImportBatchChanges = { unchanged: [], changed: [] }
  const rows = listLiveNoteImports(index, batchId)
  if (!rows.length) return result
  const recordedOn = tracksRecordedOn(index, takesFolder)
  for (const row of rows) {
    const { sourceId, noteId, importedTitle: title } = row
    const changes = recordedOn.has(sourceId) ? [RECORDED_ON] : changesOf(index, takesFolder, row)
    if (changes.length) result.changed.push({ sourceId, noteId, title, changes })
    else result.unchanged.push(sourceId)
  }
  return result
}

/**
 * Takes an import back. What the user changed stays unless they say otherwise, and a track that they recorded on stays in any
 * case: its words are that recording's.
 */
export function undoImport(
  index: WritableIndex,
  takesFolder: string,
  batchId: string,
  { removeChanged = false, now = new Date().toISOString() } = {},
) {
  const result = withTransaction(index, (): UndoImportResult => {
    const { unchanged, changed } = batchChanges(index, takesFolder, batchId)
    const removable = changed.filter(({ changes }) => removeChanged && !changes.includes(RECORDED_ON))
    const going = new Set([...unchanged, ...removable.map(({ sourceId }) => sourceId)])
    const rows = listLiveNoteImports(index, batchId)
    for (const { noteId, sourceId } of rows) {
      settleNoteImport(index, noteId, going.has(sourceId) ? 'removed' : 'kept')
    }
    setRecordingStates(index, [...going], 'deleted')
    stampNoteImportUndone(index, batchId, now)
    const ids = rows.map(({ sourceId }) => sourceId)
    return { removed: ids.filter((id) => going.has(id)), kept: ids.filter((id) => !going.has(id)) }
  })
  // Only now: what isn't stored may yet be taken back, and these tracks would be gone.
  for (const sourceId of result.removed) removeTakeFile(takesFolder, takeSidecarName(sourceId))
  return result
}
