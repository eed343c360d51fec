/*
 * Turns sideways wheel events over a row into a slide of that row, with a strip behind it that
 * names what will happen. The wheel has no event for its end, so a swipe counts as over once none
 * has come for SWIPE_END_MS. The distance is held twice: in the effect's closure, where the
 * listener reads it at once, and in state, from which the row is drawn.
 */
import { clsx } from 'clsx'
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { DialogAnchor } from '../../lib/placeAbove.ts'
import { archive, keep } from '../../state/trackCommands.ts'
import { nextSwipeOffset, SWIPE_END_MS, startsSwipe, swipeOutcome } from './swipe.ts'

/** How far from the row's right end the question about it stands. */
const ANCHOR_INSET = 48

interface SwipeRowProps {
  children: ReactNode
  /** What a swipe to the right does. */
  rightLabel: string
  /**
   * The anchor is in viewport coordinates: a row whose right edge is at 600 gives x 552.
   */
  onLeft: (anchor: DialogAnchor) => void
  onRight: () => void
}

/** A row that a two-finger swipe on the trackpad keeps or archives. */
export function SwipeRow({ children, rightLabel, onLeft, onRight }: SwipeRowProps) {
  const frame = useRef<HTMLDivElement>(null)
  const [offset, setOffset] = useState(0)

  // The wheel listener is attached once, on mount, and would otherwise go on calling the first
  // render's callbacks.
  const latest = useRef({ onLeft, onRight })
  useLayoutEffect(() => {
    latest.current = { onLeft, onRight }
  })

  useEffect(() => {
    const row = frame.current
    if (!row) return undefined
    // Null means that no swipe is running. Zero is a running swipe that has come back to its
    // start.
    let travelled: number | null = null
    let ending: ReturnType<typeof setTimeout> | undefined

    const end = () => {
      const outcome = swipeOutcome(travelled ?? 0)
      travelled = null
      setOffset(0)
      const { right, bottom } = row.getBoundingClientRect()
      if (outcome === 'left') latest.current.onLeft({ x: right - ANCHOR_INSET, bottom })
      if (outcome === 'right') latest.current.onRight()
    }
    const follow = (event: WheelEvent) => {
      // Only the first event has to look like a swipe. Later ones are followed whatever their
      // direction, until the pause ends it.
      if (travelled === null && !startsSwipe(event.deltaX, event.deltaY)) return
      event.preventDefault()
      travelled = nextSwipeOffset(travelled ?? 0, event.deltaX)
      setOffset(travelled)
      clearTimeout(ending)
      ending = setTimeout(end, SWIPE_END_MS)
    }

    // Not by React, whose wheel listeners can't keep the list from scrolling.
    row.addEventListener('wheel', follow, { passive: false })
    return () => {
      row.removeEventListener('wheel', follow)
      // A swipe cut short by unmounting does nothing.
      clearTimeout(ending)
    }
  }, [])

  // The same test as at the end of a swipe, so the strip takes the accent colour just when
  // stopping there would act.
  const isArmed = swipeOutcome(offset) !== null
  return (
    <div ref={frame} className="relative overflow-hidden">
      {offset !== 0 && (
        <div
          aria-hidden
          className={clsx(
            'absolute inset-0 flex items-center gap-2 px-4 text-small transition-colors',
            offset < 0 && 'justify-end',
            isArmed ? 'bg-accent text-on-accent' : 'bg-raised text-soft',
          )}
        >
          {offset < 0 ? <archive.Icon className="size-4" /> : <keep.Icon className="size-4" />}
          {offset < 0 ? archive.label : rightLabel}
        </div>
      )}
      <div
        className={clsx('relative bg-ground', offset === 0 && 'transition-transform')}
        style={offset === 0 ? undefined : { transform: `translateX(${offset}px)` }}
      >
        {children}
      </div>
    </div>
  )
}
