import { clsx } from 'clsx'
import { Check, Heart } from 'lucide-react'
import { type KeyboardEvent, memo } from 'react'
import { nearestClock } from '#shared/clock.ts'
import type { Edition } from '#shared/edition.ts'
import { takeCountLabel, takeCountTitle } from '../../data/edition.ts'
import { isBeingProcessed } from '../../data/processed.ts'
import type { DialogAnchor } from '../../lib/placeAbove.ts'
import { keep } from '../../state/trackCommands.ts'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import { Bar } from './Bar.tsx'
import { rowTitleLook } from './clicksAndMenus.ts'
import { rowDate } from './memoDates.ts'
import { type Memo, memoLines } from './memos.ts'
import { RecordingTypes } from './RecordingTypes.tsx'
import { SwipeRow } from './SwipeRow.tsx'

/** More than the widest column can show. */
const SHOWN_WORDS = 200

interface ClickKeys {
  metaKey: boolean
  ctrlKey: boolean
}

export interface RowActions {
  onRowClick: (memo: Memo, keys: ClickKeys) => void
  onRowSwipe: (memo: Memo, direction: 'left' | 'right', anchor?: DialogAnchor) => void
}

interface MemoRowProps extends RowActions {
  memo: Memo
  edition: Edition | null
  isEveryYear: boolean
  isOpen: boolean
  isSelected: boolean
  /** It's being processed by itself. */
  isInHand: boolean
  /** One row alone is reached by Tab; from there the arrow keys go on. */
  isTabStop: boolean
}

export const MemoRow = memo(function MemoRow({
  memo,
  edition,
  isEveryYear,
  isOpen,
  isSelected,
  isInHand,
  isTabStop,
  onRowClick,
  onRowSwipe,
}: MemoRowProps) {
  const { id, recording, day, status, takeCount } = memo
  const words = memoLines(recording)
    .map(({ text }) => text)
    .join(' ')
    .slice(0, SHOWN_WORDS)
  const types = <RecordingTypes recording={recording} edition={edition} />
  const isFaded = rowTitleLook(recording) === 'unprocessed'

  const chooseByKey = (event: KeyboardEvent) => {
    if (!event.metaKey || (event.key !== 'Enter' && event.key !== ' ')) return
    event.preventDefault()
    onRowClick(memo, event)
  }

  return (
    <li>
      <SwipeRow
        rightLabel={status === 'keep' ? 'Unkeep' : keep.label}
        onLeft={(anchor) => onRowSwipe(memo, 'left', anchor)}
        onRight={() => onRowSwipe(memo, 'right')}
      >
        <NotebookButton
          variant="memo"
          className={clsx(isSelected && 'selected', isEveryYear && 'every-year')}
          data-id={id}
          data-help="notebook-list/rows"
          aria-pressed={isOpen}
          tabIndex={isTabStop ? 0 : -1}
          onClick={(event) => onRowClick(memo, event)}
          onKeyDown={chooseByKey}
        >
          {isSelected && <Check aria-label="Selected" className="row-check" />}
          <span className="row-line">
            <span
              // A title that is too long loses its end, also in a language written from right to left.
              dir="auto"
              className={clsx('row-title', isFaded && 'faded')}
              title={recording.title}
              data-help={isFaded ? 'notebook-list/faded-or-gray-titles' : undefined}
            >
              {recording.title}
            </span>
            <Bar />
            <span className="row-fact">{nearestClock(recording.durationSeconds)}</span>
            {takeCount > 0 && (
              <>
                <Bar />
                <span className="row-fact" data-tip={takeCountTitle(takeCount, edition)}>
                  {takeCountLabel(takeCount, edition)}
                </span>
              </>
            )}
            <span className="row-end">
              {!words && types}
              {status === 'keep' && <Heart aria-label="Kept" className="size-3.5 fill-accent text-accent" />}
              <span className="row-date">{rowDate(day, isEveryYear)}</span>
            </span>
          </span>
          {words && (
            <span className="row-line">
              <span dir="auto" className="row-words">
                {words}
              </span>
              {types}
            </span>
          )}
          {(isInHand || isBeingProcessed(recording)) && <span className="row-progress" />}
        </NotebookButton>
      </SwipeRow>
    </li>
  )
})
