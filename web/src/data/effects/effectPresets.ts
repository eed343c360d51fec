/*
 * Turns named presets into slider values and finds the name again from the values alone. An
 * equaliser preset is kept as a few anchors, from which the gain of each band is interpolated,
 * then rounded and limited like a slider's. Recognising a curve computes the presets' gains afresh
 * and compares them band by band, so no chosen id has to be kept beside the settings. Compressor
 * presets hold their values directly and are compared field by field. Both matchers return the
 * first preset that fits, or null.
 */
import type { EffectSettings } from './effectSettings.ts'
import { BAND_GAIN, EQ_FREQUENCIES } from './eqBands.ts'
import { intoRange } from './range.ts'

/** A frequency in Hz and its gain in dB. */
type Anchor = readonly [hz: number, db: number]

interface EqPreset {
  id: string
  label: string
  /** The curve runs through them, and on evenly to both sides. */
  anchors: readonly Anchor[]
}

export const EQ_CURVE_PRESETS: readonly EqPreset[] = [
  { id: 'flat', label: 'Flat', anchors: [] },
  {
    id: 'voice',
    label: 'Voice',
    anchors: [
      [60, -8],
      [100, -5],
      [200, -1],
      [400, 0],
      [1000, 1],
      [2500, 3],
      [4000, 4],
      [6000, 2],
      [12000, 0],
    ],
  },
  {
    id: 'warm',
    label: 'Warm',
    anchors: [
      [60, 3],
      [125, 4],
      [250, 2],
      [500, 0],
      [1600, -2],
      [5000, -3],
      [12000, -4],
    ],
  },
  {
    id: 'bright',
    label: 'Bright',
    anchors: [
      [60, -2],
      [200, -1],
      [500, 0],
      [1000, 1],
      [2500, 3],
      [5000, 4],
      [8000, 5],
      [12000, 4],
    ],
  },
  {
    id: 'lofi',
    label: 'Lo-Fi',
    anchors: [
      [60, -12],
      [100, -6],
      [200, 0],
      [1000, 0],
      [2500, -2],
      [4000, -8],
      [6000, -14],
      [12000, -20],
    ],
  },
  {
    id: 'bass',
    label: 'Bass Lift',
    anchors: [
      [60, 6],
      [100, 5],
      [160, 3],
      [250, 1],
      [500, 0],
      [12000, 0],
    ],
  },
]

type Compression = Pick<EffectSettings, 'compThreshold' | 'compRatio' | 'compAttack' | 'compRelease'>

export const COMP_PRESETS: readonly ({ id: string; label: string } & { values: Compression })[] = [
  {
    id: 'gentle',
    label: 'Gentle',
    values: { compThreshold: -18, compRatio: 2, compAttack: 0.02, compRelease: 0.25 },
  },
  {
    id: 'vocal',
    label: 'Vocal',
    values: { compThreshold: -24, compRatio: 4, compAttack: 0.003, compRelease: 0.25 },
  },
  {
    id: 'punch',
    label: 'Punch',
    values: { compThreshold: -16, compRatio: 6, compAttack: 0.001, compRelease: 0.12 },
  },
  {
    id: 'level',
    label: 'Level',
    values: { compThreshold: -30, compRatio: 3, compAttack: 0.05, compRelease: 0.4 },
  },
  {
    id: 'squash',
    label: 'Squash',
    values: { compThreshold: -30, compRatio: 12, compAttack: 0.001, compRelease: 0.3 },
  },
]

/** Ears hear in octaves, so a curve is straight between two anchors on such a scale. */
function curveGainAt(anchors: readonly Anchor[], hz: number) {
  // The anchors must ascend in Hz, as the first one at or above the frequency is taken. Past the
  // last anchor this is -1, and `at(-1)` then gives the last one while index -2 gives nothing, so
  // its gain carries on. Without anchors both are missing and the gain is 0.
  const next = anchors.findIndex(([anchorHz]) => anchorHz >= hz)
  const above = anchors.at(next)
  const below = anchors[next - 1]
  if (!above) return 0
  if (!below) return above[1]
  // For 80 Hz in "voice", between 60 Hz at -8 and 100 Hz at -5, the share is 0.415 / 0.737
  // octaves, which gives about -6.3 dB and, once rounded, -6.
  return below[1] + ((above[1] - below[1]) * Math.log2(hz / below[0])) / Math.log2(above[0] / below[0])
}

export function eqPresetGains(id: string): readonly number[] {
  // An unknown id has no anchors either and gives the same zeros as "flat".
  const anchors = EQ_CURVE_PRESETS.find((preset) => preset.id === id)?.anchors ?? []
  return EQ_FREQUENCIES.map((hz) => intoRange(curveGainAt(anchors, hz), BAND_GAIN))
}

/** Numbers that were counted in steps aren't exact. */
const isNear = (a: number, b: number) => Math.abs(a - b) < 1e-6

/** The preset that a curve is, or null for one of the user's own. */
export const matchEqPreset = (gains: readonly number[]) =>
  EQ_CURVE_PRESETS.find(({ id }) => eqPresetGains(id).every((gain, band) => isNear(gain, gains[band] ?? 0)))
    ?.id ?? null

/**
 * Goes by the preset's own fields, so whole effect settings can be passed and their other fields
 * don't count.
 */
export const matchCompPreset = (settings: Compression) =>
  COMP_PRESETS.find(({ values }) =>
    Object.entries(values).every(([name, value]) => isNear(value, settings[name as keyof Compression])),
  )?.id ?? null
