import { clsx } from 'clsx'
import type { TextMark } from '#shared/transcript.ts'
import { type StyledRun, styledRuns } from '../../data/textMarks.ts'

/** Only what differs from the line. Chords are never slanted: they have to stand over their syllables. */
const runClass = ({ bold, italic, underline }: StyledRun, baseBold: boolean) =>
  clsx(
    bold && !baseBold && 'font-bold',
    !bold && baseBold && 'font-normal',
    italic && !baseBold && 'italic',
    underline && 'underline',
  ) || undefined

interface StyledTextProps {
  text: string
  marks?: readonly TextMark[] | undefined
  /** For chord lines, inside an element that is bold itself. */
  baseBold?: boolean
}

/** One line of words or chords with its styles, to read. */
export function StyledText({ text, marks, baseBold = false }: StyledTextProps) {
  if (!marks?.length) return text
  return styledRuns(text, marks, baseBold).map((run, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a run has nothing but its place to be known by, and keeps no state.
    <span key={index} className={runClass(run, baseBold)}>
      {run.text}
    </span>
  ))
}
