/** Where the pieces of the tour stand, in pixels of the window. */

export interface TourBox {
  top: number
  left: number
  width: number
  height: number
}

type Size = Pick<TourBox, 'width' | 'height'>

/** A button that gets a label of this width. */
export interface TourIcon {
  label: string
  width: number
  /** The middle of its upper edge. */
  cx: number
  top: number
}

/** The line that joins it to its icon runs between the two points. */
export interface TourIconLabel extends TourBox {
  label: string
  from: { x: number; y: number }
  to: { x: number; y: number }
}

/** Kept free along the window's edges. */
const EDGE = 12
/** Between the card and what it speaks of. */
const GAP = 14
const LABEL_GAP = 10
/** Between the labels and their icons. */
const LABEL_RISE = 26
const LABEL_HEIGHT = 20
const SPOT_PAD = 6
/** Of the line around the light. */
export const RING_WIDTH = 2

const rightOf = ({ left, width }: Pick<TourBox, 'left' | 'width'>) => left + width
const bottomOf = ({ top, height }: TourBox) => top + height

/** Where there's no room at all, the lower end counts. */
const clamp = (value: number, low: number, high: number) => Math.max(low, Math.min(value, high))

export function boxAround(boxes: readonly TourBox[]): TourBox {
  const top = Math.min(...boxes.map((box) => box.top))
  const left = Math.min(...boxes.map((box) => box.left))
  const width = Math.max(...boxes.map(rightOf)) - left
  const height = Math.max(...boxes.map(bottomOf)) - top
  return { top, left, width, height }
}

/** As much of a box as can be lit and have its ring inside the window. */
export function litPart(box: TourBox, view: Size): TourBox {
  const margin = SPOT_PAD + RING_WIDTH
  const across = (x: number) => clamp(x, margin, view.width - margin)
  const down = (y: number) => clamp(y, margin, view.height - margin)
  const [top, left] = [down(box.top), across(box.left)]
  return { top, left, width: across(rightOf(box)) - left, height: down(bottomOf(box)) - top }
}

export const spotlightHole = ({ top, left, width, height }: TourBox): TourBox => ({
  top: top - SPOT_PAD,
  left: left - SPOT_PAD,
  width: width + 2 * SPOT_PAD,
  height: height + 2 * SPOT_PAD,
})

/** A row above the icons, from left to right: each label over its own, or all side by side where they would overlap. */
export function tourIconLabels(icons: readonly TourIcon[], view: Size): TourIconLabel[] {
  const ordered = icons.toSorted((a, b) => a.cx - b.cx)
  const top = Math.min(...ordered.map((icon) => icon.top)) - LABEL_RISE - LABEL_HEIGHT
  let row = ordered.map((icon) => ({ ...icon, left: icon.cx - icon.width / 2 }))

  const isTight = row.some((label, place) => {
    const before = row[place - 1]
    return before && label.left < rightOf(before) + LABEL_GAP
  })
  if (isTight) {
    const middle = row.reduce((sum, { cx }) => sum + cx, 0) / row.length
    const whole = row.reduce((sum, { width }) => sum + width + LABEL_GAP, -LABEL_GAP)
    let next = middle - whole / 2
    row = row.map((label) => {
      const left = next
      next += label.width + LABEL_GAP
      return { ...label, left }
    })
  }

  const before = EDGE - Math.min(...row.map(({ left }) => left))
  const beyond = Math.max(...row.map(rightOf)) - (view.width - EDGE)
  const shift = before > 0 ? before : -Math.max(0, beyond)
  return row.map(({ label, width, cx, top: iconTop, left }) => {
    const shifted = left + shift
    return {
      label,
      top,
      left: shifted,
      width,
      height: LABEL_HEIGHT,
      from: { x: shifted + width / 2, y: top + LABEL_HEIGHT },
      to: { x: cx, y: iconTop },
    }
  })
}

/** Below what the card speaks of, else above it, else on the side with more room. */
export function calloutPlace(
  anchor: TourBox,
  card: Size,
  view: Size,
  notAbove = false,
): Pick<TourBox, 'top' | 'left'> {
  const clampLeft = (left: number) => clamp(left, EDGE, view.width - card.width - EDGE)
  const lowest = view.height - card.height - EDGE
  const left = clampLeft(anchor.left + anchor.width / 2 - card.width / 2)

  const below = bottomOf(anchor) + GAP
  if (below <= lowest) return { top: below, left }
  const above = anchor.top - GAP - card.height
  if (above >= EDGE && !notAbove) return { top: above, left }

  const isRoomLeft = anchor.left > view.width - rightOf(anchor)
  return {
    top: clamp(anchor.top + anchor.height / 2 - card.height / 2, EDGE, lowest),
    left: clampLeft(isRoomLeft ? anchor.left - GAP - card.width : rightOf(anchor) + GAP),
  }
}
