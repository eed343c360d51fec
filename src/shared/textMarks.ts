import type { TextMark } from './transcript.ts'

type TextStyle = TextMark['style']

export const TEXT_MARK_STYLES: readonly TextStyle[] = ['bold', 'italic', 'underline', 'regular']

export const isTextStyle = (value: unknown): value is TextStyle =>
  TEXT_MARK_STYLES.some((style) => style === value)

const isMark = (value: Partial<TextMark> | null): value is TextMark =>
  Number.isInteger(value?.start) && Number.isInteger(value?.end) && isTextStyle(value?.style)

/**
 * The marks that fit a line of that many UTF-16 units, in the order given, or undefined when none does. A bad mark is
 * left out, whoever sent it: it's never worth losing the words for.
 */
export function normalizeMarks(marks: unknown, length: number): TextMark[] | undefined {
  if (!Array.isArray(marks)) return undefined
  const fitting = marks
    .filter(isMark)
    .map(({ start, end, style }) => ({ start: Math.max(0, start), end: Math.min(length, end), style }))
    .filter(({ start, end }) => end > start)
  return fitting.length ? fitting : undefined
}

/** The marks stay on their words when `shift` units go from the front of a line and `length` of it remain. */
export const shiftMarks = (marks: Marks, shift: number, length: number) =>
  normalizeMarks(
    marks?.map(({ start, end, style }) => ({ start: start - shift, end: end - shift, style })),
    length,
  )

export type Marks = readonly TextMark[] | null | undefined

export interface CharStyle {
  bold: boolean
  italic: boolean
  underline: boolean
}

/** One style for each UTF-16 unit of the text. Later marks win. */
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
