import { setTimeout } from 'node:timers/promises'

export const RENDERER_LOAD_ATTEMPTS = 6

const delayAfter = (attempt: number) => Math.min(5000, 500 * attempt)

interface LoadOptions {
  attempts?: number
  /** After each failed attempt but the last. */
  delayMs?: (attempt: number) => number
  /** Whether there is still something to load into. */
  gone?: () => boolean
  onFailure?: (attempt: number, error: unknown) => void
}

/** Answers whether it was loaded in the end. */
export async function loadWithRetry(
  load: () => Promise<unknown>,
  {
    attempts = RENDERER_LOAD_ATTEMPTS,
    delayMs = delayAfter,
    gone = () => false,
    onFailure = () => {},
  }: LoadOptions = {},
) {
  for (let attempt = 1; attempt <= attempts; attempt++) {
    try {
      await load()
      return true
    } catch (error) {
      onFailure(attempt, error)
      if (gone() || attempt === attempts) break
      await setTimeout(delayMs(attempt))
    }
  }
  return false
}
