import { linesOf } from '../shared/lines.ts'
import { cleanNoteChords, cleanNoteMarks, type NoteFormatting } from './noteFormatting.ts'
import { findBody, findEnd, isBlank, normalizeTitle } from './noteTitles.ts'

/** What someone changed. Formatting comes as it was sent, an entry for each line of `bodyText`. */
export interface AppleNoteEdit {
  title?: string
  bodyText?: string
  bodyMarks?: unknown
  bodyChords?: unknown
  bodyChordMarks?: unknown
}

interface NoteText extends NoteFormatting {
  title: string
  /** The title is its first line. */
  bodyText: string
}

export interface NoteBeforeEdit extends NoteText {
  /** The app, or its user here, put the title above the text. What the user's own note begins with is a line of it. */
  isTitleOurs: boolean
}

/** Notes ends the name of a note with this when its first line is too long for one. */
const ELLIPSIS = '…'

function isCutFrom(title: string, firstLine: string) {
  const beginning = title.endsWith(ELLIPSIS) ? normalizeTitle(title.slice(0, -ELLIPSIS.length)) : ''
  return beginning !== '' && normalizeTitle(firstLine).startsWith(beginning)
}

const joined = (lines: readonly string[]) => lines.with(-1, lines.at(-1)?.trimEnd() ?? '').join('\n')

/** The first line becomes the title, as in Notes. */
function withNewText(before: NoteText, bodyText: string, edit: AppleNoteEdit): NoteText {
  const sent = linesOf(bodyText)
  const start = sent.findIndex((line) => !isBlank(line))
  if (start < 0) return { title: before.title, bodyText: before.title, marks: null, chords: null }

  const fromStart = (entries: unknown): unknown[] => (Array.isArray(entries) ? entries.slice(start) : [])
  const chords = fromStart(edit.bodyChords)
  const written = sent.slice(start)
  const text = joined(written.slice(0, findEnd(written, chords)))
  const lines = linesOf(text)
  const firstLine = (lines[0] ?? '').trim()
  return {
    title: isCutFrom(before.title, firstLine) ? before.title : firstLine,
    bodyText: text,
    marks: cleanNoteMarks(fromStart(edit.bodyMarks), lines),
    chords: cleanNoteChords(chords, fromStart(edit.bodyChordMarks), lines),
  }
}

/** The title goes above the text, in place of one that was ours. The lines below keep their formatting. */
function withNewTitle(before: NoteBeforeEdit, title: string, newText: string | undefined): NoteText {
  const { marks, chords } = before
  const isNew = normalizeTitle(title).toLowerCase() !== normalizeTitle(before.title).toLowerCase()
  const titles = isNew && !before.isTitleOurs ? [title] : [before.title, title]
  const linesBefore = linesOf(before.bodyText)
  const isSameText = newText === undefined || newText === before.bodyText
  const written = isSameText ? linesBefore : linesOf(newText)
  const over = isSameText ? chords?.lines : []
  const bodyText = joined([title, ...written.slice(findBody(written, titles, over), findEnd(written, over))])
  const lines = linesOf(bodyText)

  const moved = lines.length - findEnd(linesBefore, over)
  // Of another text that came along, nobody knows which line was which before.
  const isKnown = isSameText || moved === 0 || moved === 1
  const followed = (entries: readonly unknown[] | null | undefined) =>
    lines.map((line, at) => {
      if (at > 0) return isKnown ? entries?.[at - moved] : null
      return moved <= 0 && line === linesBefore[0] ? entries?.[0] : null
    })
  return {
    title,
    bodyText,
    marks: cleanNoteMarks(followed(marks), lines),
    chords: cleanNoteChords(followed(chords?.lines), followed(chords?.marks), lines),
  }
}

/** What an edit leaves of a note. A title that was typed counts for more than the first line of a text. */
export function editedNote(before: NoteBeforeEdit, edit: AppleNoteEdit) {
  const typed = edit.title?.trim()
  return !typed && edit.bodyText !== undefined
    ? withNewText(before, edit.bodyText, edit)
    : withNewTitle(before, typed || before.title, edit.bodyText)
}
