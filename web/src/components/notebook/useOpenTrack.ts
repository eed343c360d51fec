import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { recordingNowOf, trackKey } from '../../data/trackKey.ts'
import type { UiRecording } from '../../data/types.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { useLibrary } from '../../state/library.tsx'
import { isTypingTarget } from '../../state/listKeys.ts'
import { publishShownList } from '../../state/shownList.ts'
import { filterMemos } from './memoFilters.ts'
import { type Memo, recordingToMemo } from './memos.ts'
import { openAfterLeaving } from './openAfterLeaving.ts'
import type { ListChoice } from './useNotebookList.ts'
import { isTypingWords } from './words/isTypingWords.ts'

interface Held {
  /** Something is recorded on it, so its Stop has to stay in view. */
  heldTrackId: string | null
  /** The blank track has the panel. */
  isBlank: boolean
}

/**
 * The track in the panel: the chosen one, whatever the filters, else the first of the list. Where it leaves the list
 * by being sorted, its neighbour opens.
 */
export function useOpenTrack(
  memos: readonly Memo[],
  shown: readonly Memo[],
  choice: ListChoice,
  { heldTrackId, isBlank }: Held,
) {
  const { state, activeRecording, dispatch } = useLibrary()
  const { activeRecordingId, recordings } = state
  const [lastHeld, setLastHeld] = useState<UiRecording>()
  // Should another process delete it meanwhile, its Stop stays all the same.
  const held = heldTrackId === null ? undefined : (recordingNowOf(recordings, heldTrackId) ?? lastHeld)
  if (held !== lastHeld) setLastHeld(held)
  const chosen = held ?? activeRecording
  const open = useMemo(() => {
    if (isBlank) return null
    const first = shown[0] ?? null
    if (!chosen) return first
    // A take behind its family's row has none of its own.
    return memos.find(({ id }) => id === chosen.id) ?? recordingToMemo(chosen)
  }, [memos, shown, chosen, isBlank])
  const openId = open?.id ?? null
  const openKey = open && trackKey(open.recording)
  const ids = useMemo(() => shown.map(({ id }) => id), [shown])

  // Whether an edit took away the very words that the search had found: then the user isn't done with the track.
  const isOnlyUnfound = useStableCallback((id: string | null) => {
    const left = memos.filter((memo) => memo.id === id)
    return filterMemos(left, { ...choice, search: '' }).length > 0
  })

  const { bucket, year, month, search, isDatePicked } = choice
  const filters = JSON.stringify([bucket, year, month, search])
  const last = useRef({ ids, openId, year, filters })
  // Before the window is painted, so that no frame shows the track that left.
  useLayoutEffect(() => {
    const before = last.current
    // Another device may sort the track that is being typed on. It stays under the user's hands.
    const isTakenOver = openId !== before.openId && openKey === before.openId
    const stays = before.filters !== filters || isTakenOver || isTypingWords()
    const following = stays ? undefined : openAfterLeaving(before.ids, ids, before.openId)
    // With a new year all are listed, and the first is another one. What was open stays, though nobody chose it.
    const isNewYear = year !== before.year && year === 'all' && !isDatePicked
    const kept = isNewYear ? ids.find((id) => id === before.openId) : undefined
    const next = kept ?? (following !== undefined && isOnlyUnfound(before.openId) ? undefined : following)
    last.current = { ids, openId: next === undefined ? openId : next, year, filters }
    if (next === null) dispatch({ type: 'CLEAR_ACTIVE' })
    else if (next !== undefined && next !== activeRecordingId)
      dispatch({ type: 'SELECT_RECORDING', id: next })
  }, [ids, openId, openKey, year, isDatePicked, filters, activeRecordingId, dispatch, isOnlyUnfound])

  // Whoever works on the track that opened by itself has chosen it: a new recording doesn't take its place. Nor does the
  // chosen track take that of one that is open for its recording alone, once something is typed there.
  useEffect(() => {
    if (openId === null || activeRecordingId === openId) return undefined
    const choose = ({ target }: FocusEvent) => {
      if (!(target instanceof Element && target.closest('.track-panel'))) return
      if (activeRecordingId === null || isTypingTarget(target)) {
        dispatch({ type: 'SELECT_RECORDING', id: openId })
      }
    }
    window.addEventListener('focusin', choose)
    return () => window.removeEventListener('focusin', choose)
  }, [activeRecordingId, openId, dispatch])

  const trash = bucket === 'trash'
  useLayoutEffect(() => publishShownList({ ids, openId, isBlank, trash }), [ids, openId, isBlank, trash])
  useEffect(() => () => publishShownList(null), [])

  return open
}
