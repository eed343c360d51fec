import { createHash } from 'node:crypto'
import { linesOf } from '../shared/linesOf.ts'
import type { BesideChanged } from '../shared/notesExport.ts'
import type { ExportedNote } from './exportedNotes.ts'

/** Notes has its own ways with blanks, and puts a sign into the text for everything that is attached. */
const withoutBlanks = (text: string) => text.normalize().replace(/[\s\ufffc]+/g, '')

export const hashWithoutBlanks = (text: string) =>
  createHash('sha256').update(withoutBlanks(text)).digest('hex')

/** Whether the text has all lines of the other one, in their order. An earlier version spelled the app's name otherwise. */
function hasLinesOf(text: string, other: string) {
  const linesIn = (whole: string) =>
    linesOf(whole)
      .map((line) => withoutBlanks(line).toLowerCase())
      .filter(Boolean)
  const lines = linesIn(text)
  let next = 0
  return linesIn(other).every((line) => {
    next = lines.indexOf(line, next) + 1
    return next > 0
  })
}

/** What a track's note is to hold. */
interface NewContent {
  contentHash: string
  wordsHash: string
  text: string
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
  known.contentHash !== contentHash || mustHold.length > 0

/**
 * A new body would take along what the user wrote into the note, and the photo or the recording they put there. The new words
 * are there already when the app was killed before Notes answered. Of a note that an earlier version wrote it isn't known what
 * the user changed, so the new words must have all that it holds.
 */
function isSafeToReplace(
  { wordsHash: written, soundName }: ExportedNote,
  { wordsHash, text }: NewContent,
  now: NoteNow,
) {
  if (!now.attachments.every((name) => name === soundName)) return false
  if (written === null) return hasLinesOf(text, now.text)
  return [written, wordsHash].includes(hashWithoutBlanks(now.text))
}

/**
 * Decides whether the track's note stays, is written anew in place, or gets another one beside it. One that the user is known
 * to have changed isn't overwritten, nor is one with the last there is of the track's sound.
 */
export function decideNote(
  known: ExportedNote | null,
  content: NewContent,
  now: NoteNow = { text: '', attachments: [] },
  { isLastSound = false } = {},
): NoteDecision {
  if (!known) return { outcome: 'created' }
  const { noteId, soundName, wordsHash: written, lyricsHash } = known
  const isNew = known.contentHash !== content.contentHash
  const isOurs = isNew && isSafeToReplace(known, content, now)
  if (isOurs && !isLastSound) return { outcome: 'updated', noteId, tookSound: soundName !== '' }
  // The same words in another form aren't worth a second note beside one that the user has written in.
  const hasWords =
    !isNew || (written === null ? hasLinesOf(now.text, content.text) : written === content.wordsHash)
  const textNow = withoutBlanks(now.text)
  if (hasWords && content.mustHold.every((line) => textNow.includes(withoutBlanks(line)))) {
    return { outcome: 'unchanged', noteId }
  }
  // An earlier version didn't remember the sound that it attached, and at first not its words.
  const mayBeAsWritten = written === null || (lyricsHash === null && now.attachments.length > 0)
  // A note that keeps words which were lost here has an empty hash, and needn't have been changed either.
  const isBesideChanged = written !== '' && (mayBeAsWritten ? !isNew : !isOurs)
  return { outcome: 'created', ...(isBesideChanged && { besideChanged: true }) }
}
