import { linesOf } from '../shared/linesOf.ts'
import { cleanNoteChords, cleanNoteMarks, type NoteFormatting } from './noteFormatting.ts'
import { bodyWithoutTitle, findBody, findEnd, isBlank, normalizeTitle } from './noteTitles.ts'

/** What someone changed. Formatting comes as it was sent, an entry for each line of `bodyText`. */
export interface AppleNoteEdit {
  title?: string
  bodyText?: string
  bodyMarks?: unknown
  bodyChords?: unknown
  bodyChordMarks?: unknown
}

export interface NoteText extends NoteFormatting {
  title: string
  /** The title is its first line. */
  bodyText: string
  /**
   * The app, or its user here, put the title above the text, and the next title takes its place. Any other first line is one
   * of the song, which no title may replace.
   */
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
  if (start < 0) return { ...before, bodyText: before.title, marks: null, chords: null }

  const fromStart = (entries: unknown): unknown[] => (Array.isArray(entries) ? entries.slice(start) : [])
  const chords = fromStart(edit.bodyChords)
  const written = sent.slice(start)
  const text = joined(written.slice(0, findEnd(written, chords)))
  const lines = linesOf(text)
  const firstLine = (lines[0] ?? '').trim()
  const title = isCutFrom(before.title, firstLine) ? before.title : firstLine
  // Where more than the title has changed, the first line may as well be one that came after it, or above it.
  const song = bodyWithoutTitle(text, [firstLine])
  const isRetitled = song !== '' && song === bodyWithoutTitle(before.bodyText, [before.title])
  return {
    title,
    bodyText: text,
    isTitleOurs: before.isTitleOurs && (title === before.title || isRetitled),
    marks: cleanNoteMarks(fromStart(edit.bodyMarks), lines),
    chords: cleanNoteChords(chords, fromStart(edit.bodyChordMarks), lines),
  }
}

/** The title goes above the text, in place of one that was ours. The lines below keep their formatting. */
function withNewTitle(before: NoteText, title: string, newText: string | undefined): NoteText {
  const { marks, chords } = before
  const isNew = normalizeTitle(title).toLowerCase() !== normalizeTitle(before.title).toLowerCase()
  const titles = isNew && !before.isTitleOurs ? [title] : [before.title, title]
  const linesBefore = linesOf(before.bodyText)
  const isSameText = newText === undefined || newText === before.bodyText
  const written = isSameText ? linesBefore : linesOf(newText)
  const over = isSameText ? chords?.lines : []
  const start = findBody(written, titles, over)
  const bodyText = joined([title, ...written.slice(start, findEnd(written, over))])
  const lines = linesOf(bodyText)

  const moved = lines.length - findEnd(linesBefore, over)
  // When another text came with the new title, nobody knows which of its lines was which before.
  const isKnown = isSameText || moved === 0 || moved === 1
  const followed = (entries: readonly unknown[] | null | undefined) =>
    lines.map((line, at) => {
      if (at > 0) return isKnown ? entries?.[at - moved] : null
      return moved <= 0 && line === linesBefore[0] ? entries?.[0] : null
    })
  return {
    title,
    bodyText,
    // A line of the song that reads like the new title serves as one, and is still a line of the song.
    isTitleOurs: start === findBody(written, before.isTitleOurs ? [before.title] : [], over),
    marks: cleanNoteMarks(followed(marks), lines),
    chords: cleanNoteChords(followed(chords?.lines), followed(chords?.marks), lines),
  }
}

/** What an edit leaves of a note. A title that was typed counts for more than the first line of a text. */
export function editedNote(before: NoteText, edit: AppleNoteEdit): NoteText {
  const typed = edit.title?.trim()
  return !typed && edit.bodyText !== undefined
    ? withNewText(before, edit.bodyText, edit)
    : withNewTitle(before, typed || before.title, edit.bodyText)
}
