import { createHash } from 'node:crypto'
import type { WithIndex } from '../database/withIndex.ts'
import type { NoteOutcome } from '../shared/notesExport.ts'
import { getExportedNote, setExportedNote } from './exportedNotes.ts'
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

export const noteContentHash = (html: string) => createHash('sha256').update(html).digest('hex')

export async function listExportFolder(): Promise<FolderListing> {
  const askedAt = new Date().toISOString()
  return { ids: await appleNotesWriter.existingIds(), askedAt }
}

let lastTurn: Promise<unknown> = Promise.resolve()

/** Writes in Notes wait for each other: an export and a sent track could each make a note for the same song. */
export function inNotesTurn<T>(write: () => Promise<T>) {
  const turn = lastTurn.then(write)
  lastTurn = turn.catch(() => {})
  return turn
}

/**
 * Brings the one note of its source up to date: in place while it's in the app's folder, else as a new one. The index is
 * never held open while Notes takes its time.
 */
export const writeNoteForSource = (
  withIndex: WithIndex,
  { ids, askedAt }: FolderListing,
  item: LyricNoteItem,
) =>
  inNotesTurn(async (): Promise<WrittenOutcome> => {
    const { sourceId, html, contentHash, adoptNoteId } = item
    const stored = withIndex((index) => getExportedNote(index, sourceId))
    const known = stored ?? (adoptNoteId && { noteId: adoptNoteId, contentHash: '', exportedAt: '' })
    // Written since the folder was listed, a note is there all the same.
    const isThere = known && (ids.has(known.noteId) || known.exportedAt > askedAt)
    if (isThere && known.contentHash === contentHash) return { outcome: 'unchanged', noteId: known.noteId }

    const { id: noteId } = isThere
      ? await appleNotesWriter.update(known.noteId, html)
      : await appleNotesWriter.create(html)
    const exportedAt = new Date().toISOString()
    withIndex((index) => setExportedNote(index, sourceId, { noteId, contentHash, exportedAt }))
    return { outcome: isThere ? 'updated' : 'created', noteId }
  })
