import { type CSSProperties, type KeyboardEvent, type PointerEvent, useRef } from 'react'
import { moveEdge, moveRangeTo, nudgeEdge, type RangeEdge, type TimeRange } from './snippetRange.ts'

interface FramedClipProps {
  range: TimeRange
  duration: number
  /** The time under the pointer. */
  timeAt: (event: PointerEvent) => number
  onChange: (range: TimeRange) => void
}

const EDGES = [
  { edge: 'start', label: 'Snippet start' },
  { edge: 'end', label: 'Snippet end' },
] as const

const EDGE_TIP = ' — drag, or focus and use ←/→ to nudge 0.1s (Shift 1s)'

/** The part of the waveform that is framed, to be moved by its middle and by its edges. */
export function FramedClip({ range, duration, timeAt, onChange }: FramedClipProps) {
  const { startSeconds, endSeconds } = range
  /** From the start of the range to where it was taken hold of. */
  const hold = useRef(0)

  const take = (event: PointerEvent) => {
    if (event.button !== 0 || event.ctrlKey) return
    event.currentTarget.setPointerCapture(event.pointerId)
    hold.current = timeAt(event) - startSeconds
  }
  const drawn = (move: (seconds: number) => TimeRange) => ({
    onPointerDown: take,
    onPointerMove: (event: PointerEvent) => {
      if (event.currentTarget.hasPointerCapture(event.pointerId)) onChange(move(timeAt(event)))
    },
  })
  const nudge = (edge: RangeEdge) => (event: KeyboardEvent) => {
    if (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight') return
    event.preventDefault()
    const direction = event.key === 'ArrowLeft' ? -1 : 1
    onChange(nudgeEdge(range, edge, direction, duration, { coarse: event.shiftKey }))
  }

  return (
    <div
      className="framed-clip"
      style={{ '--from': startSeconds / duration, '--to': endSeconds / duration } as CSSProperties}
    >
      <button
        type="button"
        tabIndex={-1}
        aria-label="Move the snippet selection"
        data-tip="Drag to move the selection; drag an edge to resize"
        className="clip-body"
        {...drawn((seconds) => moveRangeTo(range, seconds - hold.current, duration))}
      />
      {EDGES.map(({ edge, label }) => (
        <div
          key={edge}
          role="slider"
          tabIndex={0}
          aria-label={label}
          aria-valuemin={0}
          aria-valuemax={duration}
          aria-valuenow={edge === 'start' ? startSeconds : endSeconds}
          data-tip={label + EDGE_TIP}
          className="clip-edge"
          data-edge={edge}
          onKeyDown={nudge(edge)}
          {...drawn((seconds) => moveEdge(range, edge, seconds, duration))}
        />
      ))}
    </div>
  )
}
