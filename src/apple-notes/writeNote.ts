import { createHash } from 'node:crypto'
import type { WithIndex } from '../database/withIndex.ts'
import { takeTurns } from '../runtime/takeTurns.ts'
import type { NoteOutcome } from '../shared/notesExport.ts'
import {
  addExportedAttachments,
  type ExportedNote,
  getExportedNote,
  listExportedNoteIds,
  setExportedNote,
} from './exportedNotes.ts'
import { htmlToPlainText } from './noteText.ts'
import type { NoteHtml } from './trackNoteHtml.ts'
import { appleNotesWriter } from './writer.ts'

/** One note to write, for a track or for a working version. */
export interface LyricNoteItem extends NoteHtml {
  sourceId: string
  contentHash: string
  /** A note that earlier versions made for it without remembering that. */
  adoptNoteId?: string
}

export interface WrittenOutcome {
  outcome: NoteOutcome
  noteId: string
}

/** What stood in the app's folder when Notes was asked. */
export interface FolderListing {
  ids: ReadonlySet<string>
  askedAt: string
}

const sha256 = (text: string) => createHash('sha256').update(text).digest('hex')

export const noteContentHash = (html: string) => sha256(html)

/** Notes has its own ways with blanks, and puts a sign into the text for everything that is attached. */
const wordsHash = (text: string) => sha256(text.normalize().replace(/[\s\ufffc]+/g, ''))

export async function listExportFolder(): Promise<FolderListing> {
  const askedAt = new Date().toISOString()
  return { ids: await appleNotesWriter.existingIds(), askedAt }
}

/** Writes in Notes wait for each other: an export and a sent track could each make a note for the same song. */
const inNotesTurn = takeTurns()

/**
 * A new body would take along what the user wrote into the note, and the photo or the recording they put there. The new words
 * are there already when the app was killed before Notes answered.
 */
async function isAsWritten({ noteId, wordsHash: written, attachments }: ExportedNote, newWords: string) {
  if (written === null) return true
  const now = await appleNotesWriter.read(noteId)
  return [written, newWords].includes(wordsHash(now.text)) && now.attachments <= attachments
}

/** The note that was being made when the app was killed, or when Notes took too long to answer. */
async function findUnanswered(
  withIndex: WithIndex,
  ids: Iterable<string>,
  sourceId: string,
  begun: ExportedNote,
) {
  const remembered = withIndex(listExportedNoteIds)
  for (const noteId of ids) {
    if (remembered.has(noteId)) continue
    const { text } = await appleNotesWriter.read(noteId)
    if (wordsHash(text) !== begun.wordsHash) continue
    const note = { ...begun, noteId }
    withIndex((index) => setExportedNote(index, sourceId, note))
    return note
  }
  return null
}

/** The note that the item has in the folder, if any. */
async function findNote(
  withIndex: WithIndex,
  { ids, askedAt }: FolderListing,
  { sourceId, adoptNoteId = '' }: LyricNoteItem,
): Promise<ExportedNote | null> {
  const stored = withIndex((index) => getExportedNote(index, sourceId))
  if (stored?.noteId === '') return findUnanswered(withIndex, ids, sourceId, stored)
  // Written since the folder was listed, a note is there all the same.
  if (stored) return ids.has(stored.noteId) || stored.exportedAt > askedAt ? stored : null
  return ids.has(adoptNoteId)
    ? { noteId: adoptNoteId, contentHash: '', wordsHash: null, attachments: 0, exportedAt: '' }
    : null
}

/**
 * Brings the one note of its source up to date: in place while it's in the app's folder, else as a new one. A note to which
 * the user has added something is theirs from then on. The index is never held open while Notes takes its time.
 */
export const writeNoteForSource = (withIndex: WithIndex, listing: FolderListing, item: LyricNoteItem) =>
  inNotesTurn(async (): Promise<WrittenOutcome> => {
    const { sourceId, html, contentHash } = item
    const words = wordsHash(htmlToPlainText(html))
    const remember = (noteId: string) => {
      const exportedAt = new Date().toISOString()
      withIndex((index) =>
        setExportedNote(index, sourceId, {
          noteId,
          contentHash,
          wordsHash: words,
          attachments: 0,
          exportedAt,
        }),
      )
    }
    const known = await findNote(withIndex, listing, item)
    if (known?.contentHash === contentHash) return { outcome: 'unchanged', noteId: known.noteId }
    if (known && (await isAsWritten(known, words))) {
      const { id } = await appleNotesWriter.update(known.noteId, html)
      remember(id)
      return { outcome: 'updated', noteId: id }
    }
    remember('')
    const { id } = await appleNotesWriter.create(html)
    remember(id)
    return { outcome: 'created', noteId: id }
  })

/** Attaches sound to a written note, and remembers that it isn't the user's. */
export const attachToNote = (withIndex: WithIndex, noteId: string, audioPath: string, onlyIfNone: boolean) =>
  inNotesTurn(async () => {
    const result = await appleNotesWriter.attachAudio(noteId, audioPath, { onlyIfNone })
    withIndex((index) => addExportedAttachments(index, noteId, result.final - result.before))
    return result
  })
