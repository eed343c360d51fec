/*
 * Draws the rows of the filtered memos, a part at a time, inside one scroller that paging, focus
 * and the jump to the top all share. Paging decides how many rows are drawn, and the choice of the
 * tab stop and what stands under the rows follow from that number.
 */
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import type { Edition } from '#shared/edition.ts'
import { useSharedAnalyzeRun } from '../../state/analyzeRun.tsx'
import { MemoRow, type RowActions } from './MemoRow.tsx'
import type { Memo } from './memos.ts'
import { RowMenu } from './RowMenu.tsx'
import { usePaging } from './usePaging.ts'
import { useProcessingNow } from './useProcessingNow.ts'
import { useRowFocus } from './useRowFocus.ts'

interface RecordingListProps extends RowActions {
  memos: readonly Memo[]
  edition: Edition | null
  /** They are of all years, so that a date alone doesn't say when it was. */
  isEveryYear: boolean
  /** Another one for every other choice of filters. */
  filterKey: string
  openId: string | null
  selectedIds: readonly string[]
  /** Stands under the rows, told whether the last one is drawn. */
  children: (isEndDrawn: boolean) => ReactNode
}

export function RecordingList({
  memos,
  edition,
  isEveryYear,
  filterKey,
  openId,
  selectedIds,
  children,
  ...actions
}: RecordingListProps) {
  const scroller = useRef<HTMLDivElement>(null)
  // It's -1 if no track is open or the filters leave the open one out.
  const openRow = memos.findIndex(({ id }) => id === openId)
  const { drawn, sentinel } = usePaging(scroller, filterKey, memos.length, openRow)
  // Exactly one drawn row can be reached by Tab. With 50 drawn, open row 7 gives 7; row 80 isn't
  // drawn yet and -1 is no row, so both give 0.
  const tabStop = openRow < drawn ? Math.max(openRow, 0) : 0
  const selected = new Set(selectedIds)
  const processingId = useProcessingNow()
  const { analyzing, progress } = useSharedAnalyzeRun()
  // While nothing is analyzed the second entry is no id at all, so it matches no row.
  const inHand = [processingId, analyzing && progress?.currentSourceId]

  // biome-ignore lint/correctness/useExhaustiveDependencies: other filters show another list, which begins at its top
  useLayoutEffect(() => void scroller.current?.scrollTo({ top: 0 }), [filterKey])

  const rowFocus = useRowFocus(scroller, openId)

  // The sentinel is there only while rows are left to draw; after the last one the children are
  // told true.
  return (
    <RowMenu memos={memos}>
      <div ref={scroller} data-help="notebook-list" className="min-h-0 flex-1 overflow-y-auto" {...rowFocus}>
        <ul aria-label="Voice memos">
          {memos.slice(0, drawn).map((memo, index) => (
            <MemoRow
              key={memo.id}
              memo={memo}
              edition={edition}
              isEveryYear={isEveryYear}
              isOpen={memo.id === openId}
              isSelected={selected.has(memo.id)}
              isInHand={inHand.includes(memo.id)}
              isTabStop={index === tabStop}
              {...actions}
            />
          ))}
        </ul>
        {drawn < memos.length && <div ref={sentinel} className="h-px" />}
        {children(drawn >= memos.length)}
      </div>
    </RowMenu>
  )
}
