let lastWidth = 0

/** Whatever lays itself out by the window's size does so again when the help column takes a part of it, or gives it back. */
export function nudgeWindowResize(width: number) {
  if (typeof window === 'undefined' || width === lastWidth) return
  lastWidth = width
  window.dispatchEvent(new Event('resize'))
}
