import { buildEffectChain, tuneEffectChain } from '../../data/effects/effectChain.ts'
import { type AudioGraph, audioRegistry, sharedAudioElement } from './audioRegistry.ts'
import { currentEffects, onEffectsChange } from './liveEffects.ts'
import { normalize } from './normalizer.ts'

onEffectsChange(() => {
  const { graph } = audioRegistry()
  if (graph) tuneEffectChain(graph.chain, currentEffects())
})

/** Everything that is played goes through the effects, with a look at the sound in three places. */
function build(context: AudioContext, source: AudioNode): AudioGraph {
  const chain = buildEffectChain(source, currentEffects())
  const lookAt = (node: AudioNode, options: AnalyserOptions) => {
    const analyser = new AnalyserNode(context, options)
    node.connect(analyser)
    return analyser
  }
  const asItIs = { fftSize: 2048, smoothingTimeConstant: 0 }
  chain.master.connect(context.destination)
  return {
    context,
    chain,
    spectrum: lookAt(chain.airShelf, {
      fftSize: 4096,
      smoothingTimeConstant: 0.75,
      minDecibels: -95,
      maxDecibels: -20,
    }),
    compressed: lookAt(chain.compressor, asItIs),
    output: lookAt(chain.master, asItIs),
  }
}

/** The window's one chain of effects. Null where the browser has none: what is played is then heard as it is. */
export function buildAudioGraph() {
  const registry = audioRegistry()
  if (registry.graph !== undefined) return registry.graph
  registry.graph = null
  try {
    const context = new AudioContext()
    const entrance = new GainNode(context)
    const graph = build(context, entrance)
    // Last, since there's no way back: from then on the player is heard only through the context.
    context.createMediaElementSource(sharedAudioElement()).connect(entrance)
    registry.graph = graph
  } catch {
    // The player stays as it was.
  }
  return registry.graph
}

/** Longer than any room goes on. */
const REST_AFTER_MS = 10_000

let resting: ReturnType<typeof setTimeout> | undefined
let stopNormalizing = () => {}

export function wakeSound() {
  clearTimeout(resting)
  stopNormalizing()
  const graph = buildAudioGraph()
  if (!graph) return
  void graph.context.resume()
  stopNormalizing = normalize(graph)
}

/** Even silence is worked on, which a window that's left open all evening would pay for. */
export function letSoundRest() {
  clearTimeout(resting)
  resting = setTimeout(() => {
    if (!sharedAudioElement().paused) return
    stopNormalizing()
    void audioRegistry().graph?.context.suspend()
  }, REST_AFTER_MS)
}

/**
 * Has the browser's sound ready before the first click on a track. To begin with it takes up to half a second, for which
 * the window would stand still; asking for the devices does the same beside it.
 */
export async function prepareSound() {
  await navigator.mediaDevices?.enumerateDevices().catch(() => {})
  buildAudioGraph()
  letSoundRest()
}
