/*
 * Checks that a preset's curve comes out in whole dB, and that a matcher names a preset only while
 * the compared values agree.
 */
import { expect, test } from 'vitest'
import { eqPresetGains, matchCompPreset, matchEqPreset } from './effectPresets.ts'
import { FLAT_EFFECTS } from './effectSettings.ts'

test('a curve runs through its anchors, and is recognised until a band is moved', () => {
  const voice = eqPresetGains('voice')
  expect(voice).toEqual([-8, -6, -5, -4, -2, -1, -1, 0, 0, 0, 0, 1, 1, 1, 2, 3, 3, 4, 3, 2, 1, 1, 0])
  expect(matchEqPreset(voice)).toBe('voice')
  expect(matchEqPreset(voice.with(7, 1))).toBeNull()
})

test('the usual compressor is a preset, the usual curve is none', () => {
  expect(matchCompPreset(FLAT_EFFECTS)).toBe('vocal')
  // One step of the release, 0.25 to 0.26, is far beyond the tolerance.
  expect(matchCompPreset({ ...FLAT_EFFECTS, compRelease: 0.26 })).toBeNull()
  expect(matchEqPreset(FLAT_EFFECTS.gains)).toBeNull()
})
