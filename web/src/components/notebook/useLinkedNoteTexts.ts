import { useEffect, useState } from 'react'
import { fetchLinkedNoteTexts } from '../../data/api/appleNotes.ts'
import type { NoteTexts } from './memoFilters.ts'
import { foldForSearch } from './memoSearch.ts'

/** So that a track is found by the lyrics that stand in Notes. They are read anew when a search begins and when it ends. */
export function useLinkedNoteTexts(isSearching: boolean) {
  const [known, setKnown] = useState<{ json: string; texts: NoteTexts }>({ json: '{}', texts: new Map() })
  // biome-ignore lint/correctness/useExhaustiveDependencies: it says when
  useEffect(() => {
    let isLatest = true
    fetchLinkedNoteTexts().then(
      (texts) => {
        if (!isLatest) return
        const json = JSON.stringify(texts)
        const folded = () => Object.entries(texts).map(([id, text]) => [id, foldForSearch(text)] as const)
        // Filtered anew, a long list takes a moment.
        setKnown((before) => (before.json === json ? before : { json, texts: new Map(folded()) }))
      },
      // The search does with what it has.
      () => {},
    )
    return () => {
      isLatest = false
    }
  }, [isSearching])
  return known.texts
}
