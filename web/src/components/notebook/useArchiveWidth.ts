import { type KeyboardEvent, type PointerEvent, useLayoutEffect, useRef, useState } from 'react'
import {
  ARCHIVE_WIDTH_MIN,
  archiveWidthForKey,
  dragArchiveWidth,
  filterRowColumnWidth,
  readArchiveWidth,
  storeArchiveWidth,
} from './archiveWidth.ts'

/**
 * The width of the library column: what the user dragged it to, but never less than its row of chips needs. That is
 * measured again only when `measuredFor` changes.
 */
export function useArchiveWidth(measuredFor: string) {
  const [width, setWidth] = useState(readArchiveWidth)
  const [minimum, setMinimum] = useState(ARCHIVE_WIDTH_MIN)
  const drawn = Math.max(width, minimum)
  const chips = useRef<HTMLFieldSetElement>(null)
  const [drag, setDrag] = useState<{ x: number; width: number } | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: it's what the row's width follows from
  useLayoutEffect(() => {
    let isCurrent = true
    const measure = () => {
      const chipsWidth = chips.current?.getBoundingClientRect().width
      // Folded away it has none.
      if (isCurrent && chipsWidth) setMinimum(filterRowColumnWidth(chipsWidth))
    }
    measure()
    void document.fonts.ready.then(measure)
    return () => {
      isCurrent = false
    }
  }, [measuredFor])

  const keep = (kept: number) => {
    setWidth(kept)
    storeArchiveWidth(kept)
  }
  const draggedTo = ({ clientX }: PointerEvent) =>
    drag ? Math.max(dragArchiveWidth(drag.width, drag.x, clientX), minimum) : drawn

  const separator = {
    onPointerDown: (event: PointerEvent) => {
      if (event.button !== 0) return
      event.preventDefault()
      event.currentTarget.setPointerCapture(event.pointerId)
      setDrag({ x: event.clientX, width: drawn })
    },
    onPointerMove: (event: PointerEvent) => {
      if (drag) setWidth(draggedTo(event))
    },
    onPointerUp: (event: PointerEvent) => {
      if (!drag) return
      keep(draggedTo(event))
      setDrag(null)
    },
    onPointerCancel: () => {
      if (!drag) return
      keep(drag.width)
      setDrag(null)
    },
    onDoubleClick: () => keep(ARCHIVE_WIDTH_MIN),
    onKeyDown: (event: KeyboardEvent) => {
      const wanted = archiveWidthForKey(drawn, event.key)
      if (wanted === null) return
      event.preventDefault()
      keep(Math.max(wanted, minimum))
    },
  }
  return { drawn, minimum, chips, separator, isDragging: drag !== null }
}
