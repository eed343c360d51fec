import { createHash } from 'node:crypto'
import { basename } from 'node:path'
import type { WithIndex } from '../database/withIndex.ts'
import { takeTurns } from '../runtime/takeTurns.ts'
import type { BesideChanged, NoteOutcome } from '../shared/notesExport.ts'
import { decideNote, hashWithoutBlanks, mustBeRead } from './decideNote.ts'
import {
  type ExportedNote,
  getExportedNote,
  getExportedSound,
  inheritExportedNote,
  listExportedNoteIds,
  setExportedNote,
  setExportedSound,
  setExportedWords,
} from './exportedNotes.ts'
import { htmlToPlainText } from './htmlToPlainText.ts'
import { belowHeading, type NoteHtml } from './trackNoteHtml.ts'
import { appleNotesWriter } from './writer.ts'

/** One note to write, for a track or for a working version. */
export interface LyricNoteItem extends NoteHtml {
  sourceId: string
  contentHash: string
  /** The words-only track that a recording was made on, if any. */
  madeOn?: string
  /** A note that earlier versions made for it without remembering that. */
  adoptNoteId?: string
}

export interface WrittenOutcome extends BesideChanged {
  outcome: NoteOutcome
  noteId: string
  /** The new words took the track's sound out of the note. */
  tookSound?: boolean
}

interface WriteOptions {
  /** The track's sound can be attached again. Where it can't, the note may hold the last there is of it. */
  hasSound: (sourceId: string) => Promise<boolean>
  /** Lines that must be in the note, whatever else the user has changed there. */
  mustHold?: readonly string[]
  /** Reads the item again, for one that was read long ago: its note may have got newer words since. */
  readAgain?: () => Promise<LyricNoteItem | undefined>
}

/** What stood in the app's folder when Notes was asked. */
export interface FolderListing {
  ids: ReadonlySet<string>
  askedAt: string
}

export const noteContentHash = (html: string) => createHash('sha256').update(html).digest('hex')

const lyricsHashOf = (html: string) => hashWithoutBlanks(htmlToPlainText(belowHeading(html)))

export async function listExportFolder(): Promise<FolderListing> {
  const askedAt = new Date().toISOString()
  return { ids: await appleNotesWriter.existingIds(), askedAt }
}

/** Writes in Notes wait for each other: an export and a sent track could each make a note for the same song. */
const inNotesTurn = takeTurns()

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
    if (hashWithoutBlanks(text) !== begun.wordsHash) continue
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
  { sourceId, html, madeOn = '', adoptNoteId = '' }: LyricNoteItem,
): Promise<ExportedNote | null> {
  const stored = withIndex((index) => getExportedNote(index, sourceId))
  if (stored?.noteId === '') return findUnanswered(withIndex, ids, sourceId, stored)
  // Written since the folder was listed, a note is there all the same.
  if (stored) return ids.has(stored.noteId) || stored.exportedAt > askedAt ? stored : null
  if (ids.has(adoptNoteId)) {
    const unknown = { contentHash: '', wordsHash: null, lyricsHash: null, soundName: '', exportedAt: '' }
    return { noteId: adoptNoteId, ...unknown }
  }
  const hashes = { wordsHash: hashWithoutBlanks(htmlToPlainText(html)), lyricsHash: lyricsHashOf(html) }
  return withIndex((index) => inheritExportedNote(index, { sourceId, madeOn, ...hashes }, ids))
}

/**
 * Brings the one note of its source up to date: in place while it's in the app's folder, else as a new one. A note to which
 * the user has added something is theirs from then on. The index is never held open while Notes takes its time.
 */
export const writeNoteForSource = (
  withIndex: WithIndex,
  listing: FolderListing,
  given: LyricNoteItem,
  { hasSound, mustHold = [], readAgain }: WriteOptions,
) =>
  inNotesTurn(async (): Promise<WrittenOutcome> => {
    const known = await findNote(withIndex, listing, given)
    const isWrittenSince = known !== null && known.exportedAt > listing.askedAt
    const item = isWrittenSince && readAgain ? await readAgain() : given
    if (!item) return { outcome: 'unchanged', noteId: known?.noteId ?? '' }
    const { sourceId, html, contentHash } = item
    const text = htmlToPlainText(html)
    const wordsHash = hashWithoutBlanks(text)
    const remember = (noteId: string) => {
      const exportedAt = new Date().toISOString()
      withIndex((index) =>
        setExportedNote(index, sourceId, {
          noteId,
          contentHash,
          wordsHash,
          lyricsHash: lyricsHashOf(html),
          soundName: '',
          exportedAt,
        }),
      )
    }
    const content = { contentHash, wordsHash, text, mustHold }
    const now = known && mustBeRead(known, content) ? await appleNotesWriter.read(known.noteId) : undefined
    let decision = decideNote(known, content, now)
    if (decision.outcome === 'updated' && decision.tookSound && !(await hasSound(sourceId))) {
      decision = decideNote(known, content, now, { isLastSound: true })
    }
    if (decision.outcome === 'unchanged') {
      // An earlier version remembered only the hash of the whole. While that's the same, these are the words that it wrote.
      if (known?.wordsHash === null && known.contentHash === contentHash) {
        withIndex((index) => setExportedWords(index, known.noteId, wordsHash))
      }
      return decision
    }
    if (decision.outcome === 'updated') {
      const { id } = await appleNotesWriter.update(decision.noteId, html)
      remember(id)
      return { ...decision, noteId: id }
    }
    remember('')
    const { id } = await appleNotesWriter.create(html)
    remember(id)
    return { ...decision, noteId: id }
  })

/** Attaches sound to a written note, and remembers that it isn't the user's. */
export const attachToNote = (withIndex: WithIndex, noteId: string, audioPath: string, onlyIfNone: boolean) =>
  inNotesTurn(async () => {
    const remember = (name: string) => withIndex((index) => setExportedSound(index, noteId, name))
    const before = withIndex((index) => getExportedSound(index, noteId))
    // The app may be killed before Notes answers what it calls the file.
    remember(basename(audioPath))
    const result = await appleNotesWriter.attachAudio(noteId, audioPath, { onlyIfNone })
    // What was there already may be the user's own, though it's called the same.
    const name = result.already ? before : result.name
    if (name !== undefined) remember(name)
    return result
  })
