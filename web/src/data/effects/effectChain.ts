import { dbToGain, gainToDb } from './decibels.ts'
import type { EffectSettings } from './effectSettings.ts'
import { EQ_FREQUENCIES, eqBandQs } from './eqBands.ts'
import { PASS_FILTER_RESONANCE } from './eqFilterCurve.ts'
import { generateImpulseSamples } from './reverbImpulse.ts'
import { getReverbPreset, type ReverbPreset } from './reverbPresets.ts'

/**
 * The effects as the browser's own nodes, in the one order and with the one set of values: what is heard while playing
 * and what is handed on later must be the same.
 */
export interface EffectChain {
  highPass: BiquadFilterNode
  lowPass: BiquadFilterNode
  bands: readonly BiquadFilterNode[]
  airShelf: BiquadFilterNode
  compressor: DynamicsCompressorNode
  predelay: DelayNode
  reverb: ConvolverNode
  wet: GainNode
  normalizer: GainNode
  /** The last one; it's still to be connected. */
  master: GainNode
}

const AIR_SHELF_HZ = 12_000
const AIR_SHELF_DB = -10
/** Where the pass filters let everything through. */
const OPEN_HIGH_PASS_HZ = 10
const OPEN_LOW_PASS_HZ = 22_000
const LONGEST_PREDELAY = 0.1

const impulses = new Map<string, AudioBuffer>()

/** Made once: a long room takes its time. */
function impulseOf(preset: ReverbPreset, sampleRate: number) {
  const key = `${preset.id}:${sampleRate}`
  const known = impulses.get(key)
  if (known) return known
  const { left, right } = generateImpulseSamples(sampleRate, preset)
  const impulse = new AudioBuffer({ numberOfChannels: 2, length: left.length, sampleRate })
  impulse.copyToChannel(left, 0)
  impulse.copyToChannel(right, 1)
  impulses.set(key, impulse)
  return impulse
}

function inRow(...nodes: AudioNode[]) {
  nodes.reduce((before, node) => before.connect(node))
}

export function buildEffectChain(source: AudioNode, settings: EffectSettings): EffectChain {
  const { context } = source
  const passFilter = (type: BiquadFilterType) =>
    new BiquadFilterNode(context, { type, Q: PASS_FILTER_RESONANCE })
  const chain = {
    highPass: passFilter('highpass'),
    lowPass: passFilter('lowpass'),
    bands: EQ_FREQUENCIES.map(
      (frequency, band) =>
        new BiquadFilterNode(context, { type: 'peaking', frequency, Q: eqBandQs[band] ?? 1 }),
    ),
    airShelf: new BiquadFilterNode(context, { type: 'highshelf', frequency: AIR_SHELF_HZ }),
    compressor: new DynamicsCompressorNode(context),
    predelay: new DelayNode(context, { maxDelayTime: LONGEST_PREDELAY }),
    reverb: new ConvolverNode(context),
    wet: new GainNode(context),
    normalizer: new GainNode(context),
    master: new GainNode(context),
  }
  const { highPass, lowPass, bands, airShelf, compressor, predelay, reverb, wet, normalizer, master } = chain
  inRow(source, highPass, lowPass, ...bands, airShelf, compressor, normalizer, master)
  inRow(compressor, predelay, reverb, wet, normalizer)
  tuneEffectChain(chain, settings)
  return chain
}

/** Sets every effect as the user wants it. The normaliser follows the sound itself. */
export function tuneEffectChain(chain: EffectChain, settings: EffectSettings) {
  const { bypass, gains, hpfFreq, lpfFreq } = settings
  chain.highPass.frequency.value = bypass ? OPEN_HIGH_PASS_HZ : hpfFreq
  chain.lowPass.frequency.value = bypass ? OPEN_LOW_PASS_HZ : lpfFreq
  for (const [band, { gain }] of chain.bands.entries()) gain.value = bypass ? 0 : (gains[band] ?? 0)
  chain.airShelf.gain.value = bypass ? 0 : AIR_SHELF_DB

  const { threshold, knee, ratio, attack, release } = chain.compressor
  const isOn = settings.compEnabled
  threshold.value = isOn ? settings.compThreshold : 0
  knee.value = isOn ? 30 : 0
  ratio.value = isOn ? settings.compRatio : 1
  attack.value = isOn ? settings.compAttack : 0
  release.value = isOn ? settings.compRelease : 0.25

  const preset = getReverbPreset(settings.reverbPresetId)
  // The window stands still while a long room is put in, so one that isn't heard waits.
  if (settings.reverbEnabled) {
    const impulse = impulseOf(preset, chain.reverb.context.sampleRate)
    // Putting the same one in again would be heard.
    if (chain.reverb.buffer !== impulse) chain.reverb.buffer = impulse
  }
  chain.predelay.delayTime.value = preset.predelay
  chain.wet.gain.value = settings.reverbEnabled ? settings.reverbMix / 100 : 0

  chain.master.gain.value = dbToGain(settings.masterDb)
}

/** Below it there's nothing to hear. */
export const SILENCE = 1e-5
const NORMAL_PEAK_DB = -1
const MAX_NORMALIZE_DB = 12

/** Brings a peak to just below the loudest there is. It only ever raises, and not without limit. */
export const normalizingGain = (peak: number) =>
  peak < SILENCE ? 1 : dbToGain(Math.min(MAX_NORMALIZE_DB, Math.max(0, NORMAL_PEAK_DB - gainToDb(peak))))
