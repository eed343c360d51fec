import { clsx } from 'clsx'
import type { MouseEvent } from 'react'
import { heldLabel } from '../../data/edition.ts'
import { pointerAnchor } from '../../lib/placeAbove.ts'
import { isSecondPress } from '../../lib/secondPress.ts'
import { useEdition } from '../../state/edition.tsx'
import { useLibrary } from '../../state/library.tsx'
import { archive, hold, keep, restore } from '../../state/trackCommands.ts'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import type { Memo } from './memos.ts'

/** Keep, Hold and Archive. */
export function DecisionButtons({ memo }: { memo: Memo }) {
  const library = useLibrary()
  const edition = useEdition()
  const { id, status } = memo
  const isKept = status === 'keep'
  const isHeld = status === 'maybe'
  const isArchived = status === 'trash'

  const away = isArchived ? restore : archive

  const decide = (command: typeof keep) => (event: MouseEvent) => {
    if (!isSecondPress(event)) command.run(library, [id], pointerAnchor(event))
  }

  return (
    // Wherever it's scrolled to, the tour has room above for its labels.
    <div data-help="notebook-track/keep-hold-and-trash" className="flex scroll-mt-14 gap-2">
      <NotebookButton
        variant="tool"
        size="icon"
        tip="brief"
        tipLabel="Keeper"
        aria-label={isKept ? 'Kept — return to backlog' : 'Keep this recording'}
        aria-pressed={isKept}
        onClick={decide(keep)}
      >
        <keep.Icon aria-hidden className={clsx('size-4', isKept && 'fill-current')} />
      </NotebookButton>
      <NotebookButton
        variant="tool"
        size="icon"
        tip="brief"
        tipLabel="Hold for later"
        aria-label={isHeld ? `${heldLabel(edition)} — return to backlog` : 'Hold for another listen'}
        aria-pressed={isHeld}
        onClick={decide(hold)}
      >
        <hold.Icon aria-hidden className="size-4" />
      </NotebookButton>
      <NotebookButton
        variant="tool"
        size="icon"
        tip="brief"
        tipLabel={away.label}
        aria-label={isArchived ? 'Restore recording' : 'Archive this'}
        aria-pressed={isArchived}
        onClick={decide(away)}
      >
        <away.Icon aria-hidden className="size-4" />
      </NotebookButton>
    </div>
  )
}
