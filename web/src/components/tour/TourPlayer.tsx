import { useEffect, useState } from 'react'
import { onWindowEvent, SHOW_TOUR_EVENT } from '../../data/windowEvents.ts'
import { scrollToRow } from '../../lib/scrollToRow.ts'
import { useLibrary } from '../../state/library.tsx'
import { isTypingTarget } from '../../state/listKeys.ts'
import { shownList } from '../../state/shownList.ts'
import { isTourPending, setTourPending } from '../firstUse/onboarding.ts'
import { SetupWordsProvider } from '../testers/SetupWordsProvider.tsx'
import { AppTour } from './AppTour.tsx'

/** The notebook has come to rest. */
const ARRIVED_MS = 500
/** The first track is open. */
const OPENED_MS = 150

/** Plays the tour once after setup, and whenever it's asked for. */
export function TourPlayer({ isNotebookShown }: { isNotebookShown: boolean }) {
  const { dispatch } = useLibrary()
  const [isPlaying, setPlaying] = useState(false)

  useEffect(
    () =>
      onWindowEvent(SHOW_TOUR_EVENT, () => {
        dispatch({ type: 'SET_VIEW_MODE', mode: 'studio' })
        setPlaying(true)
      }),
    [dispatch],
  )

  useEffect(() => {
    if (!isNotebookShown || !isTourPending()) return
    // Whoever leaves the notebook before it begins, or types already, gets it the next time: it would take the keys.
    const play = () => {
      if (isTypingTarget(document.activeElement)) return
      setTourPending(false)
      setPlaying(true)
    }
    const openFirst = () => {
      if (isTypingTarget(document.activeElement)) return
      const id = shownList()?.ids[0]
      if (id === undefined) return play()
      dispatch({ type: 'SELECT_RECORDING', id })
      // The focus comes back to it after the tour.
      const row = document.querySelector<HTMLElement>(`[data-id="${CSS.escape(id)}"]`)
      row?.focus({ preventScroll: true })
      scrollToRow(row)
      timer = setTimeout(play, OPENED_MS)
    }
    let timer = setTimeout(openFirst, ARRIVED_MS)
    return () => clearTimeout(timer)
  }, [isNotebookShown, dispatch])

  if (!isPlaying) return null
  return (
    <SetupWordsProvider>
      <AppTour onEnd={() => setPlaying(false)} />
    </SetupWordsProvider>
  )
}
