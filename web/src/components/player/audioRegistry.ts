import type { EffectChain } from '../../data/effects/effectChain.ts'

export interface AudioGraph {
  context: AudioContext
  chain: EffectChain
  /** After the equaliser. */
  spectrum: AnalyserNode
  /** What the normaliser goes by. */
  compressed: AnalyserNode
  output: AnalyserNode
}

/**
 * What makes the window's sound. An audio element can feed one chain of effects only, and only once, so there is one of
 * each, kept on the window itself: code that is loaded anew during development finds them there.
 */
interface AudioRegistry {
  audio: HTMLAudioElement | null
  /** Null where the browser couldn't build it. */
  graph?: AudioGraph | null
}

declare global {
  interface Window {
    __kplAudioRegistry?: AudioRegistry
  }
}

export function audioRegistry() {
  window.__kplAudioRegistry ??= { audio: null }
  return window.__kplAudioRegistry
}

/** The window's one player. */
export function sharedAudioElement() {
  const registry = audioRegistry()
  if (!registry.audio) {
    registry.audio = new Audio()
    registry.audio.preload = 'metadata'
  }
  return registry.audio
}
