/*
 * Checks how stored values become whole settings, and which settings leave a recording as it was.
 */
import { expect, test } from 'vitest'
import { FLAT_EFFECTS, isFlatEffects, normalizeEffectSettings } from './effectSettings.ts'

test.each([null, 3, 'loud', []])('%j is no settings', (stored) => {
  expect(normalizeEffectSettings(stored)).toBeNull()
})

// Numbers snap to their step and then stay within their range: 83 Hz becomes 85 in steps of 5, a
// ratio of 2.3 becomes 2.5, and 30000 Hz stops at 20000.
test.each([
  [{}, {}],
  [{ masterDb: 40, volume: 11 }, { masterDb: 12 }],
  [{ masterDb: '3', compEnabled: 'yes', reverbPresetId: 'garage' }, {}],
  [
    { reverbPresetId: 'hall', reverbMix: 55.5 },
    { reverbPresetId: 'hall', reverbMix: 56 },
  ],
  [
    { hpfFreq: 83, lpfFreq: 30_000, compRatio: 2.3 },
    { hpfFreq: 85, lpfFreq: 20_000, compRatio: 2.5 },
  ],
])('stored as %j it plays with %j', (stored, differing) => {
  expect(normalizeEffectSettings(stored)).toEqual({ ...FLAT_EFFECTS, ...differing })
})

test('only what is on changes the sound', () => {
  // The filter's frequency and the reverb's mix don't count while bypass is on and the reverb is
  // off.
  expect(isFlatEffects({ ...FLAT_EFFECTS, hpfFreq: 200, reverbMix: 80 })).toBe(true)
  expect(isFlatEffects({ ...FLAT_EFFECTS, masterDb: -1 })).toBe(false)
  expect(isFlatEffects({ ...FLAT_EFFECTS, bypass: false })).toBe(false)
})
