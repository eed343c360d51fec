import { existsSync } from 'node:fs'
import { beforeEach, expect, test } from 'vitest'
import { validateFunnelRecord } from '../../control-plane/src/funnel.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { removeFolder } from '../filesystem/tempFolder.ts'
import { resetSettingsCache, writeSettings } from '../settings/settings.ts'
import { getInstallId, incrementTelemetryCounter, readTelemetryState } from './counters.ts'
import {
  countFunnelError,
  discardFunnelState,
  FUNNEL_PATH,
  markFunnelStep,
  noteSetupComplete,
  noteSetupQuit,
  noteSetupScreenShown,
  readFunnelState,
  recordAnalyticsChoice,
} from './setupFunnel.ts'

beforeEach(() => {
  removeFolder(WORKBENCH_HOME)
  resetSettingsCache()
})

test('what is held of setup is what the control plane takes', async () => {
  noteSetupScreenShown('notes')
  markFunnelStep('fda.granted')
  await noteSetupQuit()
  for (const code of ['Disk full', 'constructor', ...Array.from({ length: 30 }, (_, n) => `http_${n}`)]) {
    countFunnelError('models', code)
  }
  countFunnelError('models', 'http_3')
  const { lastScreen, ...held } = readFunnelState()
  expect(lastScreen).toBe('notes')
  expect(Object.keys(held.steps)).toEqual([
    'setup.welcome.done',
    'setup.models.done',
    'setup.voiceMemos.done',
    'setup.notes.shown',
    'fda.granted',
  ])
  expect(held.errors.models).toMatchObject({ constructor: 1, http_3: 2, other: 13 })
  expect(held.setupQuit).toMatchObject({ lastScreen: 'notes' })
  const report = {
    ...held,
    installId: getInstallId(),
    sentAt: '2026-03-01T20:00:00.000Z',
    appVersion: '1.0.0',
    firstSeen: '2026-03-01',
  }
  expect(validateFunnelRecord(report)).toMatchObject({ ok: true })
})

test('who finished setup has not left it', async () => {
  noteSetupScreenShown('show')
  noteSetupComplete()
  await noteSetupQuit()
  expect(readFunnelState().setupQuit).toBeUndefined()
  discardFunnelState()
  expect(existsSync(FUNNEL_PATH)).toBe(false)
})

test.each([true, false])('the choice ends what is held, unless it may be sent (%s)', async (isShared) => {
  noteSetupScreenShown('welcome')
  incrementTelemetryCounter('analyzeRuns')
  writeSettings({ usageAnalyticsEnabled: isShared })
  noteSetupScreenShown('models')
  expect('setup.models.shown' in readFunnelState().steps).toBe(isShared)
  await recordAnalyticsChoice()
  expect(existsSync(FUNNEL_PATH)).toBe(isShared)
  const { analyticsChoiceMade, counters } = readTelemetryState()
  expect([analyticsChoiceMade, counters.analyzeRuns]).toEqual([true, isShared ? 1 : 0])
})
