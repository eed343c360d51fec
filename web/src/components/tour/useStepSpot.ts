import { useLayoutEffect, useState } from 'react'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { useLibrary } from '../../state/library.tsx'
import { tourLabelWidth } from './tourLabelWidth.ts'
import type { TourBox, TourIcon } from './tourPlaces.ts'
import { LABELLED_ANCHOR, type TourStep, tourTrack } from './tourSteps.ts'

/** How long a step's part of the window may take to appear. */
const TOUR_LOOK_MS = 1500

interface StepSpot {
  /** The step. */
  at: number
  /** Null when the window doesn't show it. */
  box: TourBox | null
  icons: TourIcon[]
  view: { width: number; height: number }
}

const boxOf = (element: Element | null) => {
  const box = element?.getBoundingClientRect()
  return box?.width && box.height ? box : null
}

/** The buttons with what their tooltips say. */
const iconsIn = (element: Element | null) =>
  [...(element?.querySelectorAll<HTMLElement>('button[data-tip]') ?? [])].flatMap((button): TourIcon[] => {
    const label = button.dataset.tip?.trim()
    const box = boxOf(button)
    if (!label || !box) return []
    return [{ label, width: tourLabelWidth(label), cx: box.left + box.width / 2, top: box.top }]
  })

/** Finds what a step speaks of and follows it. Until then the answer is that of the step before. */
export function useStepSpot(at: number, { anchor, needsTrack }: Pick<TourStep, 'anchor' | 'needsTrack'>) {
  const { state, dispatch } = useLibrary()
  const [spot, setSpot] = useState<StepSpot | null>(null)

  const openTrack = useStableCallback(() => {
    const id = tourTrack(state.recordings, state.activeRecordingId)
    if (id === null) return
    dispatch({ type: 'SET_VIEW_MODE', mode: 'studio' })
    dispatch({ type: 'SELECT_RECORDING', id })
  })

  useLayoutEffect(() => {
    const find = () => (anchor === null ? null : document.querySelector(anchor))
    const measure = () => {
      const element = find()
      setSpot({
        at,
        box: boxOf(element),
        icons: anchor === LABELLED_ANCHOR ? iconsIn(element) : [],
        view: { width: innerWidth, height: innerHeight },
      })
    }
    // Whatever moves it changes the size of something around it, be it the window.
    const follower = new ResizeObserver(measure)
    const follow = () => {
      measure()
      for (let part: Element | null = find() ?? document.body; part; part = part.parentElement)
        follower.observe(part)
      document.addEventListener('scroll', measure, true)
    }

    const begun = performance.now()
    let frame = 0
    const look = () => {
      const element = find()
      const isFound = boxOf(element) !== null
      if (isFound) element?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
      if (isFound || anchor === null || performance.now() - begun >= TOUR_LOOK_MS) follow()
      else frame = requestAnimationFrame(look)
    }
    if (needsTrack && !boxOf(find())) openTrack()
    look()
    return () => {
      cancelAnimationFrame(frame)
      follower.disconnect()
      document.removeEventListener('scroll', measure, true)
    }
  }, [at, anchor, needsTrack, openTrack])

  return spot
}
