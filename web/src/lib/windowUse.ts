/** For so long after the last key or click somebody still counts as being at the window. */
const STAYS_MS = 60_000
/** How often a window that nobody uses asks what it otherwise asks every second or two: each request costs battery. */
const RESTING_MS = 15_000

let usedAt = Number.NEGATIVE_INFINITY
const returnListeners = new Set<() => void>()

const isInUse = () => performance.now() - usedAt < STAYS_MS

/** The given pause while somebody uses the window, and a long one while nobody does. */
export const pauseInUse = (pauseMs: number) => (isInUse() ? pauseMs : RESTING_MS)

export function noteUse() {
  const wasInUse = isInUse()
  usedAt = performance.now()
  if (!wasInUse) for (const listener of returnListeners) listener()
}

/** Hears of the first use after a rest, until the answered function is called. */
export function onReturn(listener: () => void) {
  returnListeners.add(listener)
  return () => void returnListeners.delete(listener)
}

/** Dictation types without any key. */
const USES = ['keydown', 'pointerdown', 'input']

/** Ends when the answered function is called. */
export function followUse() {
  for (const type of USES) window.addEventListener(type, noteUse, { capture: true, passive: true })
  return () => {
    for (const type of USES) window.removeEventListener(type, noteUse, { capture: true })
  }
}
