import { setTimeout } from 'node:timers/promises'
import { stopAnalyzeRun } from './analyzeRunRegistry.ts'
import type { ApiCall } from './route.ts'
import { workInHand } from './workInHand.ts'

const LOOK_AGAIN_MS = 100

/**
 * Cancels the run and waits until nothing else works on the library but a recording, which can be closed at any time. False
 * when it took longer than that: a take in hand is always finished.
 */
export async function endLibraryWork(call: ApiCall, timeoutMs: number) {
  const deadline = performance.now() + timeoutMs
  for (;;) {
    // Again each time, since another run may have begun while the rest was waited for.
    if (!(await stopAnalyzeRun(deadline - performance.now()))) return false
    if (workInHand(call).every((work) => work === 'the take being recorded')) return true
    if (performance.now() >= deadline) return false
    await setTimeout(LOOK_AGAIN_MS)
  }
}
