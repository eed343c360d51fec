import { useEffect, useState } from 'react'
import { fetchSavedTexts, type SavedText } from '../../data/api/savedTexts.ts'
import type { UiRecording } from '../../data/types.ts'
import { useStay } from './useStay.ts'

/** The copies of a track's earlier words, for a view that shows this track alone. */
export function useSavedTexts({ id, analyzedAt, transcribedAt, transcript }: UiRecording) {
  const stays = useStay()
  const [texts, setTexts] = useState<readonly SavedText[]>([])
  // biome-ignore lint/correctness/useExhaustiveDependencies: words that took the place of others left a copy
  useEffect(() => {
    if (!stays) return undefined
    let isLatest = true
    fetchSavedTexts(id).then(
      (fetched) => isLatest && setTexts(fetched),
      // Those that are shown stay.
      () => {},
    )
    return () => {
      isLatest = false
    }
  }, [stays, id, analyzedAt, transcribedAt, transcript])
  return texts
}
