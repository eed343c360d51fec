import { type ComponentProps, type FocusEvent, type SyntheticEvent, useEffect, useRef, useState } from 'react'

/** Half the room that a centred tooltip needs. */
const SIDE_REACH = 130
/** Closer to the window's top there's no room above. */
const FLIP = 40

export interface TooltipPlacement {
  text: string
  x: number
  y: number
  align: 'start' | 'center' | 'end'
  below: boolean
}

type Tipped = Pick<HTMLElement, 'dataset' | 'getBoundingClientRect'>

/** Where the tooltip of an element stands, or null when it has none. */
export function placeTooltip(element: Tipped, windowWidth = window.innerWidth): TooltipPlacement | null {
  const text = element.dataset.tip
  if (!text) return null
  const { left, right, top, bottom, width } = element.getBoundingClientRect()
  const below = top < FLIP
  const place = { text, below, y: below ? bottom : top }
  const centre = left + width / 2
  if (centre + SIDE_REACH > windowWidth) return { ...place, x: right, align: 'end' }
  if (centre - SIDE_REACH < 0) return { ...place, x: left, align: 'start' }
  return { ...place, x: centre, align: 'center' }
}

const tippedAt = (target: EventTarget) =>
  target instanceof Element ? target.closest<HTMLElement>('[data-tip]') : null

/** The notebook's frame, with the one tooltip for everything in it that has a `data-tip`. */
export function TooltipFrame({ children, ...frame }: ComponentProps<'div'>) {
  const [tooltip, setTooltip] = useState<TooltipPlacement | null>(null)
  const shownFor = useRef<HTMLElement | null>(null)
  const hiding = useRef<ReturnType<typeof setTimeout>>(undefined)

  const hide = () => {
    clearTimeout(hiding.current)
    shownFor.current = null
    setTooltip(null)
  }
  const press = ({ target }: SyntheticEvent) => {
    hide()
    // It has done its work, and doesn't come back while the pointer stays.
    shownFor.current = tippedAt(target)
  }
  const show = (target: EventTarget) => {
    const element = tippedAt(target)
    if (element === shownFor.current) return
    hide()
    if (!element) return
    shownFor.current = element
    setTooltip(placeTooltip(element))
    const hideAfter = Number(element.dataset.tipHide)
    // The element stays the shown one: the tip comes back only when the pointer does.
    if (hideAfter > 0) hiding.current = setTimeout(() => setTooltip(null), hideAfter)
  }
  useEffect(() => () => clearTimeout(hiding.current), [])

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only watches what goes on in it
    <div
      {...frame}
      onPointerOver={({ target }) => show(target)}
      onPointerLeave={hide}
      onPointerDownCapture={press}
      onKeyDownCapture={press}
      onScrollCapture={hide}
      onFocus={({ target }: FocusEvent) => {
        if (target.matches(':focus-visible')) show(target)
      }}
      onBlur={hide}
    >
      {children}
      {tooltip && (
        <div
          role="tooltip"
          className="tooltip"
          data-align={tooltip.align}
          data-below={tooltip.below}
          style={{ left: tooltip.x, top: tooltip.y }}
        >
          {tooltip.text}
        </div>
      )}
    </div>
  )
}
