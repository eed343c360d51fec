import { onTestFinished, vi } from 'vitest'

/** No time limit runs out until the test says so. On a busy machine the app would give up tools that only need longer. */
export function stopClock() {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
}
