import { foundRuns } from '../../data/helpSearch.ts'
import { StyledRun } from '../controls/StyledRun.tsx'

interface HelpHighlightProps {
  text: string
  searchWords?: readonly string[]
}

/** A text of help with its styles, and with what was searched for marked. */
export const HelpHighlight = ({ text, searchWords = [] }: HelpHighlightProps) =>
  foundRuns(text, searchWords).map((run, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a run has nothing but its place to be known by, and keeps no state.
    <StyledRun key={index} run={run} bold="font-semibold text-text">
      {run.found ? <mark className="rounded-sm bg-accent-ground text-accent">{run.text}</mark> : run.text}
    </StyledRun>
  ))
