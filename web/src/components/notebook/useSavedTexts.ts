import { useEffect, useState } from 'react'
import { fetchSavedTexts, type SavedText } from '../../data/api/savedTexts.ts'
import type { UiRecording } from '../../data/types.ts'

/** The copies of a track's earlier words. New ones come when words take the place of others. */
export function useSavedTexts({ id, analyzedAt, transcribedAt, transcript }: UiRecording) {
  const [saved, setSaved] = useState<{ id: string; texts: readonly SavedText[] }>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: there may be another copy by then
  useEffect(() => {
    let isAsked = true
    fetchSavedTexts(id).then(
      (texts) => isAsked && setSaved({ id, texts }),
      // Those that are shown stay.
      () => {},
    )
    return () => {
      isAsked = false
    }
  }, [id, analyzedAt, transcribedAt, transcript])
  return saved?.id === id ? saved.texts : []
}
