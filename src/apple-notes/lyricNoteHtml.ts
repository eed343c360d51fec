import { linesOf } from '../shared/linesOf.ts'
import type { NoteFormatting } from './noteFormatting.ts'
import { findBody, findEnd, isBlank } from './noteTitles.ts'
import { escapeHtml, styledLineHtml } from './styledLineHtml.ts'

/** Chords stand over their syllable only where every letter is as wide as the next. */
const CHORD_SHEET_FONT = 'Menlo'

export const chordSheetLine = (inner: string) => `<div><font face="${CHORD_SHEET_FONT}">${inner}</font></div>`

export const EMPTY_LINE = '<div><br></div>'

interface WorkingVersionText extends NoteFormatting {
  bodyText: string
  /** The working version's own; its note may have another. */
  title: string
}

/** The note that a working version becomes in Notes under a title. It's a chord sheet as soon as one line has chords. */
export function workingVersionHtml(
  { bodyText, title, marks, chords }: WorkingVersionText,
  notesTitle: string,
) {
  const written = linesOf(bodyText)
  const lines = written.slice(0, findEnd(written, chords?.lines))
  const start = findBody(lines, [title, notesTitle], chords?.lines)
  const chordLines = lines.map((_, at) => chords?.lines[at]?.trimEnd() ?? '')
  const isChordSheet = chordLines.slice(start).some(Boolean)

  const wordsHtml = (line: string, at: number) => {
    if (isBlank(line)) return EMPTY_LINE
    const words = styledLineHtml(isChordSheet ? line.trimEnd() : line, marks?.[at], { keepSpaces: 'runs' })
    return isChordSheet ? chordSheetLine(words) : `<div>${words}</div>`
  }
  const chordsHtml = (at: number) => {
    const line = chordLines[at]
    if (!line) return ''
    return chordSheetLine(styledLineHtml(line, chords?.marks?.[at], { baseBold: true, keepSpaces: 'all' }))
  }
  const body = lines.map((line, at) => (at < start ? '' : chordsHtml(at) + wordsHtml(line, at)))
  return `<h1>${styledLineHtml(notesTitle)}</h1>${body.join('')}`
}

/** A note of plain words. */
export function buildLyricNoteHtml(title: string, body: string) {
  const lines = body ? body.split('\n') : []
  const html = lines.map((line) =>
    isBlank(line) ? EMPTY_LINE : `<div>${escapeHtml(line).replaceAll('  ', ' &nbsp;')}</div>`,
  )
  return `<h1>${escapeHtml(title)}</h1>${html.join('')}`
}
