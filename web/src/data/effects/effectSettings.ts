import { isRecord } from '#shared/isRecord.ts'
import { DEFAULT_GAINS, migrateStoredGains } from './eqBands.ts'
import { intoRange, type Range } from './range.ts'
import { getReverbPreset } from './reverbPresets.ts'

/** What a recording sounds like when it's played. Its file is never changed. */
export type EffectSettings = Readonly<{
  /** Of each band of the equaliser, in dB. */
  gains: readonly number[]
  /** The equaliser is off, and with it both pass filters. */
  bypass: boolean
  masterDb: number
  hpfFreq: number
  lpfFreq: number
  compEnabled: boolean
  compThreshold: number
  /** So many dB above the threshold come out as one. */
  compRatio: number
  /** Seconds, like the release. */
  compAttack: number
  compRelease: number
  normalizeEnabled: boolean
  reverbEnabled: boolean
  reverbPresetId: string
  /** Percent. */
  reverbMix: number
}>

export const EFFECT_RANGES = {
  masterDb: { min: -30, max: 12, step: 1 },
  hpfFreq: { min: 20, max: 500, step: 5 },
  lpfFreq: { min: 2000, max: 20_000, step: 100 },
  compThreshold: { min: -100, max: 0, step: 1 },
  compRatio: { min: 1, max: 20, step: 0.5 },
  compAttack: { min: 0, max: 1, step: 0.001 },
  compRelease: { min: 0, max: 1, step: 0.01 },
  reverbMix: { min: 0, max: 100, step: 1 },
} as const satisfies Partial<Record<keyof EffectSettings, Range>>

/** Everything is off. Whoever switches something on finds it set to something useful. */
export const FLAT_EFFECTS: EffectSettings = {
  gains: DEFAULT_GAINS,
  bypass: true,
  masterDb: 0,
  hpfFreq: 80,
  lpfFreq: 10_000,
  compEnabled: false,
  compThreshold: -24,
  compRatio: 4,
  compAttack: 0.003,
  compRelease: 0.25,
  normalizeEnabled: false,
  reverbEnabled: false,
  reverbPresetId: 'room',
  reverbMix: 30,
}

/** Whether the recording sounds as it was made. What is off may be set to anything. */
export const isFlatEffects = ({
  bypass,
  masterDb,
  compEnabled,
  normalizeEnabled,
  reverbEnabled,
}: EffectSettings) => bypass && masterDb === 0 && !compEnabled && !normalizeEnabled && !reverbEnabled

/** Whole settings from what was once stored, or null when that is none. What is missing or odd takes its default. */
export function normalizeEffectSettings(stored: unknown): EffectSettings | null {
  if (!isRecord(stored)) return null
  const number = (name: keyof typeof EFFECT_RANGES) => {
    const value = stored[name]
    return typeof value === 'number' && Number.isFinite(value)
      ? intoRange(value, EFFECT_RANGES[name])
      : FLAT_EFFECTS[name]
  }
  const flag = (name: 'bypass' | 'compEnabled' | 'normalizeEnabled' | 'reverbEnabled') => {
    const value = stored[name]
    return typeof value === 'boolean' ? value : FLAT_EFFECTS[name]
  }
  return {
    gains: Array.isArray(stored.gains) ? migrateStoredGains(stored.gains) : DEFAULT_GAINS,
    bypass: flag('bypass'),
    masterDb: number('masterDb'),
    hpfFreq: number('hpfFreq'),
    lpfFreq: number('lpfFreq'),
    compEnabled: flag('compEnabled'),
    compThreshold: number('compThreshold'),
    compRatio: number('compRatio'),
    compAttack: number('compAttack'),
    compRelease: number('compRelease'),
    normalizeEnabled: flag('normalizeEnabled'),
    reverbEnabled: flag('reverbEnabled'),
    reverbPresetId: getReverbPreset(stored.reverbPresetId).id,
    reverbMix: number('reverbMix'),
  }
}
