import { useEffect } from 'react'
import { isTypingTarget } from '../../state/listKeys.ts'
import { useTakeRecorder } from '../recording/TakeRecorderProvider.tsx'

/** Goes to the words of a take that was just saved, once it's among those of the open track. */
export function useSavedTake(tabs: readonly { id: string }[], choose: (id: string) => void) {
  const { savedTakeId, forgetSaved } = useTakeRecorder()
  const isTab = tabs.some(({ id }) => id === savedTakeId)
  useEffect(() => {
    if (savedTakeId === null || !isTab) return
    forgetSaved(savedTakeId)
    // A recording may end by itself while somebody types.
    if (isTypingTarget(document.activeElement)) return
    choose(savedTakeId)
    requestAnimationFrame(() => {
      const tab = document.querySelector<HTMLElement>(`[data-take-id="${CSS.escape(savedTakeId)}"]`)
      tab?.focus({ preventScroll: true })
      tab?.scrollIntoView({ block: 'nearest' })
    })
  }, [savedTakeId, isTab, forgetSaved, choose])
}
