import { useEffect, useRef, useState } from 'react'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { wantsCalm } from '../../lib/wantsCalm.ts'
import { useLibrary } from '../../state/library.tsx'
import { isTypingTarget } from '../../state/listKeys.ts'
import { filterToShow, type NotebookFilter } from './memoFilters.ts'
import type { Memo } from './memos.ts'

/** Half of the way from one track to the next. */
const STEP_MS = 250

/** Shows a track that was just made, in the list too: at once, or going there from the one that's open. */
export function useArrival(
  memos: readonly Memo[],
  choice: NotebookFilter,
  choose: (change: Partial<NotebookFilter>) => void,
) {
  const { dispatch, refresh } = useLibrary()
  const [phase, setPhase] = useState<'out' | 'in' | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])

  const show = useStableCallback((id: string) => {
    const memo = memos.find((row) => row.id === id)
    if (memo) choose(filterToShow(memo, choice))
    dispatch({ type: 'SELECT_RECORDING', id })
  })
  const arrive = useStableCallback((id: string) => {
    show(id)
    setPhase('in')
    timer.current = setTimeout(() => setPhase(null), STEP_MS)
  })
  const goTo = useStableCallback(async (id: string) => {
    await refresh({ force: true })
    clearTimeout(timer.current)
    // Whoever types by now stays there: the rest of it would go to the new track.
    if (isTypingTarget(document.activeElement)) return
    if (!wantsCalm()) setPhase('out')
    timer.current = setTimeout(
      () => (isTypingTarget(document.activeElement) ? setPhase(null) : arrive(id)),
      wantsCalm() ? 0 : STEP_MS,
    )
  })
  return { phase, goTo, show }
}
