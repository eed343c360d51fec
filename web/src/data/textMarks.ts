import { type CharStyle, charStyles, type Marks } from '#shared/textMarks.ts'
import type { TextMark } from '#shared/transcript.ts'

/**
 * Styles travel beside the words, so that whatever reads the words never meets them. Every offset and every list here
 * counts UTF-16 units. `baseBold` is on for chord lines: they are bold, and their marks tell where they aren't.
 */

/** Neighbouring characters of one style. */
export interface StyledRun extends CharStyle {
  text: string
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
