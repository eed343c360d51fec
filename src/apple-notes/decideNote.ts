import { createHash } from 'node:crypto'
import type { BesideChanged } from '../shared/notesExport.ts'
import type { ExportedNote } from './exportedNotes.ts'

/** Notes has its own ways with blanks, and puts a sign into the text for everything that is attached. */
const withoutBlanks = (text: string) => text.normalize().replace(/[\s\ufffc]+/g, '')

export const hashWithoutBlanks = (text: string) =>
  createHash('sha256').update(withoutBlanks(text)).digest('hex')

/** What a track's note is to hold. */
interface NewContent {
  contentHash: string
  wordsHash: string
  /** Lines that must be in the note, whatever else the user has changed there. */
  mustHold: readonly string[]
}

/** What Notes says that a note holds. */
interface NoteNow {
  text: string
  attachments: readonly string[]
}

/** What is to be done about a track's note, named after what it comes to. */
type NoteDecision =
  | { outcome: 'unchanged'; noteId: string }
  /** `tookSound`: the new words take the track's sound out of the note. */
  | { outcome: 'updated'; noteId: string; tookSound: boolean }
  | ({ outcome: 'created' } & BesideChanged)

/** Notes takes its time, so it's asked for a note only where the decision hangs on what the note holds. */
export const mustBeRead = (known: ExportedNote, { contentHash, mustHold }: NewContent) =>
  known.contentHash === contentHash ? mustHold.length > 0 : known.wordsHash !== null

/**
 * A new body would take along what the user wrote into the note, and the photo or the recording they put there. The new words
 * are there already when the app was killed before Notes answered. What an earlier version wrote can't be compared, and counts
 * as untouched.
 */
const isAsWritten = (known: ExportedNote, newWordsHash: string, { text, attachments }: NoteNow) =>
  known.wordsHash === null ||
  ([known.wordsHash, newWordsHash].includes(hashWithoutBlanks(text)) &&
    attachments.every((name) => name === known.soundName))

/**
 * Decides whether the track's note stays, is written anew in place, or gets another one beside it. One that the user is known
 * to have changed isn't overwritten, nor is one with the last there is of the track's sound.
 */
export function decideNote(
  known: ExportedNote | null,
  { contentHash, wordsHash, mustHold }: NewContent,
  now: NoteNow = { text: '', attachments: [] },
  { isLastSound = false } = {},
): NoteDecision {
  if (!known) return { outcome: 'created' }
  const { noteId, soundName } = known
  const isNew = known.contentHash !== contentHash
  const isOurs = isNew && isAsWritten(known, wordsHash, now)
  if (isOurs && !isLastSound) return { outcome: 'updated', noteId, tookSound: soundName !== '' }
  // The same words in another form aren't worth a second note beside one that the user has written in.
  const hasWords = !isNew || known.wordsHash === wordsHash
  const textNow = withoutBlanks(now.text)
  if (hasWords && mustHold.every((line) => textNow.includes(withoutBlanks(line)))) {
    return { outcome: 'unchanged', noteId }
  }
  // A note that keeps words which were lost here has no hash, and needn't have been changed.
  const isBesideChanged = !isOurs && known.wordsHash !== ''
  return { outcome: 'created', ...(isBesideChanged && { besideChanged: true }) }
}
