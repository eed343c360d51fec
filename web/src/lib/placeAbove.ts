/** The point of the window that a question or popover opens above. */
export type DialogAnchor = Readonly<{ x: number; bottom: number }>

type Size = Readonly<{ width: number; height: number }>

/** Between a dialog and the point that it's about. */
const GAP = 10
/** Kept free along the window's edges. */
const MARGIN = 8

/** Where a dialog stands just above a point of the window, or below it where there's no room above. */
export function placeAbove(
  { x, bottom }: DialogAnchor,
  dialog: Size,
  window: Size,
  gap = GAP,
  margin = MARGIN,
) {
  const left = Math.max(margin, Math.min(x - dialog.width / 2, window.width - dialog.width - margin))
  const above = bottom - gap - dialog.height
  if (above >= margin) return { left, top: above }
  const below = bottom + gap
  return { left, top: below + dialog.height <= window.height - margin ? below : margin }
}

/** Near the start of a menu item: a long one's middle can lie far from its words. */
export function menuItemAnchor(element: Element | null): DialogAnchor | undefined {
  if (!element) return undefined
  const { left, top, width } = element.getBoundingClientRect()
  return { x: left + Math.min(width / 2, 80), bottom: top }
}

type Click = Pick<MouseEvent, 'clientX' | 'clientY' | 'detail'> & { currentTarget: Element }

/** Where the pointer was. A button pressed by a key stands for itself: its click says it was in the window's corner. */
export const pointerAnchor = ({ clientX, clientY, detail, currentTarget }: Click) =>
  detail === 0 ? menuItemAnchor(currentTarget) : { x: clientX, bottom: clientY }
