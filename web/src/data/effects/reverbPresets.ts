/** A room that never was. No recorded ones are shipped: what it answers is made from noise. */
export interface ReverbPreset {
  id: string
  label: string
  /** After so many seconds it has died away. */
  decay: number
  /** How much of its highs it swallows, from 0 to 1. */
  damping: number
  /** Seconds before it begins. */
  predelay: number
  /** How much of it is heard when it's chosen, in percent. */
  mix: number
  /** It rises slowly, over so many seconds. */
  swell?: number
  /** The share that keeps its highs. */
  shimmer?: number
}

const ROOM: ReverbPreset = {
  id: 'room',
  label: 'Room',
  decay: 0.6,
  damping: 0.35,
  predelay: 0.008,
  mix: 22,
}

export const REVERB_PRESETS: readonly ReverbPreset[] = [
  ROOM,
  { id: 'chamber', label: 'Chamber', decay: 1.1, damping: 0.4, predelay: 0.012, mix: 25 },
  { id: 'plate', label: 'Plate', decay: 1.4, damping: 0.15, predelay: 0.005, mix: 28 },
  { id: 'hall', label: 'Hall', decay: 2.2, damping: 0.45, predelay: 0.02, mix: 32 },
  { id: 'cathedral', label: 'Cathedral', decay: 4, damping: 0.65, predelay: 0.035, mix: 40 },
  { id: 'ambience', label: 'Ambience', decay: 0.3, damping: 0.25, predelay: 0.003, mix: 15 },
  { id: 'cloud', label: 'Cloud', decay: 5.5, damping: 0.72, predelay: 0.028, mix: 42, swell: 0.45 },
  { id: 'bloom', label: 'Bloom', decay: 3.8, damping: 0.5, predelay: 0.015, mix: 38, swell: 0.85 },
  {
    id: 'shimmer',
    label: 'Shimmer',
    decay: 4.5,
    damping: 0.12,
    predelay: 0.022,
    mix: 35,
    swell: 0.2,
    shimmer: 0.55,
  },
]

export const getReverbPreset = (id: unknown) => REVERB_PRESETS.find((preset) => preset.id === id) ?? ROOM
