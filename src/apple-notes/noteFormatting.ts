import type { NoteChords, NoteMarks } from '../shared/appleNote.ts'
import { normalizeMarks } from '../shared/textMarks.ts'

/** What a working version has beside its plain text. */
export interface NoteFormatting {
  marks: NoteMarks | null
  chords: NoteChords | null
}

const unlessEmpty = <Entry>(entries: (Entry | null)[]) =>
  entries.some((entry) => entry !== null) ? entries : null

/** The marks that fit the lines. What doesn't is left out, whoever sent it: it's never worth losing the words for. */
export function cleanNoteMarks(marks: unknown, lines: readonly (string | null)[]): NoteMarks | null {
  if (!Array.isArray(marks)) return null
  return unlessEmpty(lines.map((line, at) => normalizeMarks(marks[at], line?.length ?? 0) ?? null))
}

function cleanChordLine(chords: unknown) {
  if (typeof chords !== 'string') return null
  // The blanks before a chord put it over its syllable.
  return chords.replace(/[\r\n]+/g, ' ').trimEnd() || null
}

export function cleanNoteChords(
  chords: unknown,
  marks: unknown,
  textLines: readonly string[],
): NoteChords | null {
  if (!Array.isArray(chords)) return null
  const lines = unlessEmpty(textLines.map((_, at) => cleanChordLine(chords[at])))
  return lines && { lines, marks: cleanNoteMarks(marks, lines) }
}
