import type { Edition } from '#shared/edition.ts'
import { errorMessage } from '#shared/errorMessage.ts'
import type { NoteSent } from '#shared/notesExport.ts'
import { takeLabel } from '../../data/edition.ts'
import { noteTitleFor } from '../../data/takeFamilies.ts'
import type { UiRecording } from '../../data/types.ts'

interface NotesSendResult {
  /** The notes that were written. */
  sent: number
  failed: { id: string; error: string }[]
  /** Of the notes written, those that had to do without their sound. */
  audioMissed: { id: string; error: string }[]
  /** How many were made beside a note that the user has changed. */
  besideChanged: number
}

/** One after another, whatever becomes of the one before. */
export async function sendMemosToNotes(ids: readonly string[], send: (id: string) => Promise<NoteSent>) {
  const result: NotesSendResult = { sent: 0, failed: [], audioMissed: [], besideChanged: 0 }
  for (const id of ids) {
    try {
      const reply = await send(id)
      result.sent += 1
      if (reply.besideChanged) result.besideChanged += 1
      if (reply.audio === 'failed') result.audioMissed.push({ id, error: reply.audioError })
    } catch (error) {
      result.failed.push({ id, error: errorMessage(error) })
    }
  }
  return result
}

type TitleOf = (id: string) => string

/** The first of them, and how many more. */
const named = ([first, ...more]: readonly string[]) =>
  `“${first}”${more.length ? ` (and ${more.length} more)` : ''}`

/** Null when nothing failed. */
export function sendToNotesSummary({ sent, failed }: NotesSendResult, titleOf: TitleOf) {
  const [first] = failed
  if (!first) return null
  return `${sent ? `${sent} added to Notes. ` : ''}Could not send ${named(failed.map(({ id }) => titleOf(id)))}: ${first.error}`
}

/** Null when every note has its sound. */
export const audioMissedLine = (titles: readonly string[]) =>
  titles.length ? `Audio couldn't be attached to ${named(titles)}; the text is in Notes.` : null

export const audioMissedSummary = ({ audioMissed }: NotesSendResult, titleOf: TitleOf) =>
  audioMissedLine(audioMissed.map(({ id }) => titleOf(id)))

/** Why there are two notes of a song now; null where there aren't. */
export function besideChangedLine(count: number) {
  if (count === 0) return null
  return count === 1
    ? 'You had changed this note in Notes, so a new one was made beside it.'
    : `You had changed ${count} notes in Notes, so new ones were made beside them.`
}

/** A title that only this window shows; null where the note takes the saved one. */
export const sendTitleFor = (recording: UiRecording, edition: Edition | null) =>
  edition === 'work' ? noteTitleFor(recording, (takeNumber) => takeLabel(takeNumber, edition)) : null
