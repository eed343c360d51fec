import { shiftMarks } from '#shared/textMarks.ts'
import type { TextMark } from '#shared/transcript.ts'

/**
 * Styles travel beside the words, so that whatever reads the words never meets them. Every offset and every list here
 * counts UTF-16 units. `baseBold` is on for chord lines: they are bold, and their marks tell where they aren't.
 */

export interface CharStyle {
  bold: boolean
  italic: boolean
  underline: boolean
}

/** Neighbouring characters of one style. */
export interface StyledRun extends CharStyle {
  text: string
}

type Marks = readonly TextMark[] | null | undefined

/** One style for each unit of the text. Later marks win. */
export function charStyles(text: string, marks: Marks, baseBold = false): CharStyle[] {
  const styles = Array.from({ length: text.length }, () => ({
    bold: baseBold,
    italic: false,
    underline: false,
  }))
  for (const { start, end, style } of marks ?? []) {
    for (const unit of styles.slice(Math.max(0, start), Math.max(0, end))) {
      if (style === 'regular') unit.bold = false
      else unit[style] = true
    }
  }
  return styles
}

export function styledRuns(text: string, marks: Marks, baseBold = false) {
  const runs: StyledRun[] = []
  for (const [at, { bold, italic, underline }] of charStyles(text, marks, baseBold).entries()) {
    const run = runs.at(-1)
    const goesOn = run?.bold === bold && run.italic === italic && run.underline === underline
    if (goesOn) run.text += text.charAt(at)
    else runs.push({ text: text.charAt(at), bold, italic, underline })
  }
  return runs
}

function stretches(
  styles: readonly CharStyle[],
  style: TextMark['style'],
  isStyled: (unit: CharStyle) => boolean,
) {
  const marks: TextMark[] = []
  for (const [at, unit] of styles.entries()) {
    if (!isStyled(unit)) continue
    const mark = marks.at(-1)
    if (mark?.end === at) mark.end += 1
    else marks.push({ start: at, end: at + 1, style })
  }
  return marks
}

/** The marks that give these styles, always in one order, since edits are compared by it; undefined for none. */
export function marksFromCharStyles(styles: readonly CharStyle[], baseBold = false) {
  const marks = [
    ...(baseBold
      ? stretches(styles, 'regular', ({ bold }) => !bold)
      : stretches(styles, 'bold', ({ bold }) => bold)),
    ...stretches(styles, 'italic', ({ italic }) => italic),
    ...stretches(styles, 'underline', ({ underline }) => underline),
  ]
  return marks.length ? marks : undefined
}

/** The marks stay on their words when the white space around those goes. */
export function trimWithMarks(text: string, marks: Marks) {
  const trimmed = text.trim()
  const before = text.length - text.trimStart().length
  return { text: trimmed, marks: shiftMarks(marks, before, trimmed.length) }
}
