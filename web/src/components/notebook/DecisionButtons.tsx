import { clsx } from 'clsx'
import { Clock, Heart } from 'lucide-react'
import type { MouseEvent } from 'react'
import { heldLabel } from '../../data/edition.ts'
import { pointerAnchor } from '../../lib/placeAbove.ts'
import { useEdition } from '../../state/edition.tsx'
import { useLibrary } from '../../state/library.tsx'
import { ArchiveIcon, RestoreIcon } from '../ArchiveIcon.tsx'
import type { Memo } from './memos.ts'
import { NotebookButton } from './NotebookButton.tsx'
import { decideActions } from './panel.ts'

/** Keep, Hold and Archive. */
export function DecisionButtons({ memo }: { memo: Memo }) {
  const { dispatch } = useLibrary()
  const edition = useEdition()
  const { status } = memo
  const isKept = status === 'keep'
  const isHeld = status === 'maybe'
  const isArchived = status === 'trash'

  const decide = (decision: Parameters<typeof decideActions>[1]) => (event: MouseEvent) => {
    for (const action of decideActions(memo, decision, pointerAnchor(event))) dispatch(action)
  }

  return (
    <div data-help="notebook-track/keep-hold-and-trash" className="flex gap-2">
      <NotebookButton
        variant="tool"
        size="icon"
        tip="brief"
        tipLabel="Keeper"
        aria-label={isKept ? 'Kept — return to backlog' : 'Keep this recording'}
        aria-pressed={isKept}
        onClick={decide('keep')}
      >
        <Heart aria-hidden className={clsx('size-4', isKept && 'fill-current')} />
      </NotebookButton>
      <NotebookButton
        variant="tool"
        size="icon"
        tip="brief"
        tipLabel="Hold for later"
        aria-label={isHeld ? `${heldLabel(edition)} — return to backlog` : 'Hold for another listen'}
        aria-pressed={isHeld}
        onClick={decide('maybe')}
      >
        <Clock aria-hidden className="size-4" />
      </NotebookButton>
      <NotebookButton
        variant="tool"
        size="icon"
        tip="brief"
        tipLabel={isArchived ? 'Restore' : 'Archive'}
        aria-label={isArchived ? 'Restore recording' : 'Archive this'}
        aria-pressed={isArchived}
        onClick={decide('trash')}
      >
        {isArchived ? (
          <RestoreIcon aria-hidden className="size-4" />
        ) : (
          <ArchiveIcon aria-hidden className="size-4" />
        )}
      </NotebookButton>
    </div>
  )
}
