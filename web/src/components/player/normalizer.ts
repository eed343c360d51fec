import { normalizingGain, SILENCE } from '../../data/effects/effectChain.ts'
import type { AudioGraph } from './audioRegistry.ts'
import { currentEffects } from './liveEffects.ts'
import { loudestSample } from './loudestSample.ts'

/** Not with the frames of the screen, which stop while the window is covered: what gets louder then would be torn. */
const STEP_MS = 16

/** Raises what is quiet, following the sound as it plays, until the answered function is called. */
export function normalize({ chain, compressed }: AudioGraph) {
  const { gain } = chain.normalizer
  // What raised the track before would tear a louder one.
  gain.value = 1
  const timer = setInterval(() => {
    if (!currentEffects().normalizeEnabled) {
      gain.value = 1
      return
    }
    const peak = loudestSample(compressed)
    const pace = peak < SILENCE ? 0.05 : 0.08
    gain.value += (normalizingGain(peak) - gain.value) * pace
  }, STEP_MS)
  return () => clearInterval(timer)
}
