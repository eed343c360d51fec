/*
 * Turns what the show has on screen into log events, through effects that compare it with the one
 * take held in a ref. A new take first closes the stay of the one before; finishing or unmounting
 * closes the last.
 */
import { useEffect, useRef } from 'react'
import { logShowEvent } from '../../data/api/setup.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { displayedTake } from './showPacing.ts'
import type { useFirstUseShow } from './useFirstUseShow.ts'

/** Notes when each title went up and how long it stayed, so that a log tells whether anybody could read them. */
export function useShowLog({
  run,
  pacing,
  isTitleRead,
  isFinished,
  okRequired,
}: ReturnType<typeof useFirstUseShow>) {
  const { sourceId, name, title } = displayedTake(pacing) ?? {}
  const tracked = useRef<{ sourceId: string; newTitle: string; since: number } | null>(null)

  // Clearing the ref makes a second call do nothing, so finishing and then unmounting logs one
  // departure.
  const leave = useStableCallback(() => {
    if (!tracked.current) return
    const { since, ...take } = tracked.current
    logShowEvent('show.title_left', { ...take, heldMs: Date.now() - since })
    tracked.current = null
  })
  // Takes are told apart by sourceId: a title that changes within the same take neither logs again
  // nor restarts its time.
  const follow = useStableCallback(() => {
    if (tracked.current?.sourceId === sourceId) return
    leave()
    if (!sourceId || !title) return
    const ledgerAt = run?.ledger.find((entry) => entry.sourceId === sourceId)?.at
    logShowEvent('show.title_shown', { sourceId, takeName: name, newTitle: title, ledgerAt })
    tracked.current = { sourceId, newTitle: title, since: Date.now() }
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever something else is on screen
  useEffect(follow, [follow, sourceId, title])
  useEffect(() => {
    if (isFinished) leave()
  }, [leave, isFinished])
  useEffect(() => leave, [leave])

  // These two events are logged just where an OK is required.
  useEffect(() => {
    if (okRequired && isTitleRead) logShowEvent('show.hold_elapsed', { sourceId, newTitle: title ?? '' })
  }, [okRequired, isTitleRead, sourceId, title])
  useEffect(() => {
    if (okRequired && isFinished) logShowEvent('show.all_finished')
  }, [okRequired, isFinished])
}
