import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import type { WritableIndex } from '../database/access.ts'
import { type AppleNoteRow, listAppleNotesByIds } from '../database/appleNotes.ts'
import {
  addToNoteImportBatch,
  listNoteImportStates,
  listNoteImports,
  storeNoteImport,
} from '../database/noteImports.ts'
import { updateUserTitle } from '../database/titleSuggestions.ts'
import { withTransaction } from '../database/transaction.ts'
import { updateUserTranscript } from '../database/userTranscripts.ts'
import { namesIn } from '../filesystem/namesIn.ts'
import { IMPORT_STEP, type ImportResult } from '../shared/notesImport.ts'
import { WORDS_ONLY_PREFIX } from '../shared/sourceIds.ts'
import { sourceIdFromNoteSidecar } from '../takes/fileNames.ts'
import { removeTakeFile } from '../takes/folder.ts'
import { newRecordingTitle, noteTitleFromWords } from '../takes/newRecordings.ts'
import { dropPlannedNote, showPlannedNote, writePlannedNote } from '../takes/plannedNotes.ts'
import { noteWords, wordsHash } from './noteWords.ts'

/** Does what an import, or the undo of one, had still to do when it was killed: its rows tell what holds. */
export function finishImports(index: WritableIndex, takesFolder: string) {
  // Nobody else can be in the middle of an import while this one may write.
  withTransaction(index, () => {
    const states = new Map(listNoteImports(index).map(({ sourceId, state }) => [sourceId, state]))
    for (const name of namesIn(takesFolder) ?? []) {
      const isPlanned = name.startsWith('.')
      const sourceId = sourceIdFromNoteSidecar(isPlanned ? name.slice(1) : name)
      if (!sourceId) continue
      const state = states.get(sourceId)
      if (isPlanned && state === 'live') showPlannedNote(takesFolder, sourceId)
      else if (isPlanned || state === 'removed') removeTakeFile(takesFolder, name)
    }
  })
}

/** Makes a words-only track of the note, for nobody to see yet, and answers what there is to remember of it. */
function importNote(
  index: WritableIndex,
  takesFolder: string,
  note: AppleNoteRow,
  words: string,
  now: string,
) {
  // Notes may tell no date at all, which is stored as an empty one.
  const recordedAt = note.createdAt || note.modifiedAt || now
  const ownTitle = note.title?.trim()
  const title = ownTitle || noteTitleFromWords(words, newRecordingTitle(new Date(recordedAt)))
  const sourceId = `${WORDS_ONLY_PREFIX}${randomUUID()}`
  writePlannedNote(takesFolder, sourceId, {
    parentSourceId: null,
    recordedAt,
    inputName: null,
    sampleRate: 0,
    channels: 0,
    durationSeconds: 0,
    title,
    kind: 'typed',
  })
  const segments = words.split('\n').map((text) => ({ t: 0, text }))
  updateUserTranscript(index, sourceId, segments, { speechKindIfNew: 'lyrics' })
  // A track without a title of the user's own is called by its first line, as soon as a word in it is changed.
  if (ownTitle) updateUserTitle(index, sourceId, ownTitle, ownTitle)
  return { sourceId, importedHash: wordsHash(words), importedTitle: title }
}

/**
 * Makes words-only tracks of notes, one step of a batch that can be taken back as a whole. All of them come to be, or none,
 * whatever stops the process.
 */
export function importNotes(
  index: WritableIndex,
  takesFolder: string,
  noteIds: readonly string[],
  { batchId = randomUUID(), now = new Date().toISOString() }: { batchId?: string; now?: string } = {},
) {
  finishImports(index, takesFolder)
  mkdirSync(takesFolder, { recursive: true })
  const result: ImportResult = { batchId, imported: [], skipped: [] }
  const { imported, skipped } = result
  try {
    withTransaction(index, () => {
      const notes = listAppleNotesByIds(index, noteIds)
      const states = listNoteImportStates(index)
      const here = new Set([...states.keys()].filter((noteId) => states.get(noteId) !== 'removed'))
      for (const noteId of noteIds) {
        const note = notes.get(noteId)
        const words = note ? noteWords(note) : ''
        if (!note) skipped.push({ noteId, reason: 'not_found' })
        else if (here.has(noteId)) skipped.push({ noteId, reason: 'already_imported' })
        else if (imported.length >= IMPORT_STEP) skipped.push({ noteId, reason: 'limit' })
        else if (!words.trim()) skipped.push({ noteId, reason: 'no_words' })
        else {
          const track = importNote(index, takesFolder, note, words, now)
          storeNoteImport(index, { noteId, batchId, importedAt: now, state: 'live', ...track })
          here.add(noteId)
          imported.push(track.sourceId)
        }
      }
      addToNoteImportBatch(index, batchId, now, imported.length)
    })
  } catch (error) {
    for (const sourceId of imported) dropPlannedNote(takesFolder, sourceId)
    throw error
  }
  for (const sourceId of imported) showPlannedNote(takesFolder, sourceId)
  return result
}
