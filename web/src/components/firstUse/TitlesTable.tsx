/*
 * Draws the table of old and new titles in a panel of fixed height that scrolls to its newest row.
 * Each row's state picks how its last cell looks: a title, work in progress, a kind or a dash.
 * What the work is called comes from the progress of the run and not from the row. With no rows, a
 * single line of waiting text fills the table.
 */
import { ArrowRight, Check } from 'lucide-react'
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import type { AnalyzeRunProgress } from '#shared/analyzeRun.ts'
import { useSetupText } from '../../state/setupWordsInForce.ts'
import { Spinner } from '../controls/Spinner.tsx'
import { GrowingArrows } from './GrowingArrows.tsx'
import type { ShowRow } from './showPacing.ts'

/** Between two steps a take that gets its title is being written down. */
const workOf = ({ currentStep, phase }: AnalyzeRunProgress) =>
  currentStep ?? (phase === 'titling' ? 'transcribing' : 'processing')

interface TitlesTableProps {
  /**
   * In the order of their coming, with the newest last, as scrolling and the row keys rely on it.
   */
  rows: readonly ShowRow[]
  /** Null before there is a run. */
  progress: AnalyzeRunProgress | null
  /** Stands where the rows will. */
  waiting: string
}

/** What each take was called, and what it's called now. */
export function TitlesTable({ rows, progress, waiting }: TitlesTableProps) {
  const text = useSetupText()
  // The element that scrolls, which is the panel around the table and not the table's body.
  const body = useRef<HTMLDivElement>(null)
  // Together with the number of rows this tells when to scroll: a new row changes the number, and
  // a title that arrives in the last row changes this. The layout effect scrolls before the
  // browser paints, so the new row isn't first seen cut off.
  const newest = rows.at(-1)?.newTitle
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever there is something new to read
  useLayoutEffect(
    () => void body.current?.scrollTo({ top: body.current.scrollHeight }),
    [rows.length, newest],
  )

  // One entry for each state, so the compiler asks for another when a state is added.
  const results: Record<ShowRow['state'], (row: ShowRow) => ReactNode> = {
    // The key makes a new element for a new title, so the transition from its starting style runs
    // again instead of the text just changing.
    titled: ({ newTitle }) => (
      <span
        key={newTitle}
        className="block truncate text-words font-semibold transition-[opacity,translate] starting:translate-y-1 starting:opacity-0"
      >
        {newTitle}
      </span>
    ),
    // Without progress it reads as processing. In the titling phase with no current step, workOf
    // gives transcribing; a current step is shown as it is.
    working: () => (
      <span className="flex items-center gap-2 text-soft">
        <Spinner />
        {text('show', progress ? workOf(progress) : 'processing')}
      </span>
    ),
    // For a take that was worked on but got no title, such as one whose kind is Instrumental.
    processed: ({ kind }) => (
      <span className="flex items-center gap-2 text-soft">
        <Check aria-hidden className="size-4 text-accent" />
        {kind}
      </span>
    ),
    // A dash says little when read aloud, so it's given as an image with a name.
    untitled: () => (
      <span role="img" aria-label={text('show', 'noTitleAria')} className="text-soft">
        —
      </span>
    ),
  }

  // The height is fixed, so new rows scroll inside and don't push down what follows. The header
  // sticks to the top and needs its own background, or the rows would show through. Its arrow is
  // in a plain cell, since it names no column.
  return (
    <div ref={body} className="mt-4 h-52 overflow-y-auto rounded-panel border border-line bg-surface">
      <table aria-label={text('show', 'tableAria')} className="w-full table-fixed">
        <thead className="sticky top-0 bg-surface text-left text-small text-soft">
          <tr className="h-8">
            <th scope="col" className="w-1/3 pl-4 font-normal">
              {text('show', 'oldTitle')}
            </th>
            <td className="w-11">
              <ArrowRight aria-hidden className="mx-auto size-4" />
            </td>
            <th scope="col" className="w-2/3 px-4 font-normal">
              {text('show', 'newTitle')}
            </th>
          </tr>
        </thead>
        <tbody>
          {rows.length === 0 && (
            <tr className="h-9">
              <td colSpan={3} className="px-4 text-soft">
                {waiting}
              </td>
            </tr>
          )}
          {rows.map((row, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a take may have two rows, and no row ever moves.
            <tr key={place} className="h-9">
              <td className="truncate pl-4 text-soft">{row.oldTitle}</td>
              <td className="text-center">{row.state === 'working' && <GrowingArrows />}</td>
              <td className="px-4">{results[row.state](row)}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}
