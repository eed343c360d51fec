/*
 * Counts the resize events that a row of widths sets off.
 */
import { expect, test, vi } from 'vitest'

test('the help column nudges the layout only when its width changes', async () => {
  vi.stubGlobal('window', new EventTarget())
  const { nudgeWindowResize } = await import('./nudgeWindowResize.ts')
  const layOut = vi.fn()
  window.addEventListener('resize', layOut)
  // The width starts at 0, so only 340, 0 and 340 are changes.
  for (const width of [0, 340, 340, 0, 340]) nudgeWindowResize(width)
  expect(layOut).toHaveBeenCalledTimes(3)
})
