/*
 * Checks that reports need both the switch and a choice, where the choice is either noted in the
 * telemetry state or implied by a finished setup. The expectations within a test build on each
 * other, since each step changes stored state.
 */
import { expect, test } from 'vitest'
import { markFirstUseComplete, markFirstUsePending } from '../profile/firstUse.ts'
import { writeSettings } from '../settings/settings.ts'
import { telemetryMaySend } from './consent.ts'
import { forgetAnalyticsChoice, markAnalyticsChoiceMade } from './counters.ts'

test('nothing may be sent before the choice, nor against it', () => {
  // Noting the choice is all that turns this to true below, so the switch is already on here.
  expect(telemetryMaySend()).toBe(false)
  markAnalyticsChoiceMade()
  expect(telemetryMaySend()).toBe(true)
  writeSettings({ usageAnalyticsEnabled: false })
  expect(telemetryMaySend()).toBe(false)
  writeSettings({ usageAnalyticsEnabled: null })
  forgetAnalyticsChoice()
  expect(telemetryMaySend()).toBe(false)
})

test('setup that ended before the choice was noted had asked for it', () => {
  markFirstUseComplete()
  expect(telemetryMaySend()).toBe(true)
  // False again, so asking while setup was complete didn't note a choice by itself.
  markFirstUsePending()
  expect(telemetryMaySend()).toBe(false)
})
