import type { ApiRecording } from '#shared/apiRecording.ts'
import { fetchRecording } from '../../data/api/library.ts'
import { sleep } from '../../lib/sleep.ts'

const ASK_AGAIN_MS = 2000
const WAIT_MS = 180_000

/** It has been heard, or its words are written down; what is still to come needn't be waited for. */
export const takeProcessingSettled = ({
  analysis,
  transcript,
}: Pick<ApiRecording, 'analysis' | 'transcript'>) => analysis !== null || transcript?.status === 'ready'

/** Asks for a recording until it's there and as wanted. False when that takes too long. */
export async function waitForTake(
  id: string,
  isAsWanted: (recording: ApiRecording) => boolean,
  askAgainMs = ASK_AGAIN_MS,
) {
  const deadline = performance.now() + WAIT_MS
  while (performance.now() < deadline) {
    const recording = await fetchRecording(id).catch(() => null)
    if (recording && isAsWanted(recording)) return true
    await sleep(askAgainMs)
  }
  return false
}
