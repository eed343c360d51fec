import { existsSync } from 'node:fs'
import { beforeEach, expect, test, vi } from 'vitest'
import { validateFunnelRecord } from '../../control-plane/src/funnel.ts'
import { readJsonFile, writeJsonFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { removeFolder } from '../filesystem/tempFolder.ts'
import { resetSettingsCache, writeSettings } from '../settings/settings.ts'
import { readTelemetryState, TELEMETRY_STATE_PATH } from './counters.ts'
import { discardFunnelState, FUNNEL_PATH, readFunnelState } from './funnelState.ts'
import { funnelPayload } from './sendFunnel.ts'
import {
  countFunnelError,
  markFunnelStep,
  noteFirstRecordings,
  noteSetupComplete,
  noteSetupQuit,
  noteSetupScreenShown,
} from './setupFunnel.ts'

beforeEach(() => {
  removeFolder(WORKBENCH_HOME)
  resetSettingsCache()
  discardFunnelState()
})

test('the control plane takes all that is noted of setup and first use', async () => {
  noteSetupScreenShown('notes')
  markFunnelStep('fda.granted')
  await noteSetupQuit()
  noteFirstRecordings('51-200')
  for (const code of ['Disk full', 'constructor', ...Array.from({ length: 30 }, (_, n) => `http_${n}`)]) {
    countFunnelError('models', code)
  }
  countFunnelError('models', 'http_3')
  const report = funnelPayload()
  expect(Object.keys(report.steps).sort()).toEqual([
    'fda.granted',
    'import.first',
    'setup.models.done',
    'setup.notes.shown',
    'setup.voiceMemos.done',
    'setup.welcome.done',
  ])
  expect(report.errors.models).toMatchObject({ constructor: 1, http_3: 2, other: 13 })
  expect(report).toMatchObject({ librarySize: '51-200', setupQuit: { lastScreen: 'notes' } })
  expect(validateFunnelRecord(report)).toMatchObject({ ok: true })
  expect(readJsonFile(FUNNEL_PATH)).toEqual({ ...readFunnelState(), lastScreen: 'notes', unsent: true })
})

test('a clock that was years off when the app came here spoils no report', () => {
  writeJsonFile(TELEMETRY_STATE_PATH, {
    ...readTelemetryState(),
    installCreatedAt: '1970-01-01T00:00:09.000Z',
  })
  markFunnelStep('play.first')
  const report = funnelPayload()
  expect(report).toMatchObject({ firstSeen: '1970-01-01', steps: { 'play.first': 316_224_000 } })
  expect(validateFunnelRecord(report)).toMatchObject({ ok: true })
})

test('what another version or a broken file held is told as far as it is known', async () => {
  const held = {
    steps: { 'play.first': 9, 'setup.help.shown': 3, 'keep.first': -1 },
    errors: { model: { disk_full: 2, 'No space': 1 }, help: { other: 1 }, share: 'none' },
    librarySize: 'huge',
    setupQuit: { lastScreen: 'ready', seconds: 4 },
    lastScreen: 'name',
    unsent: true,
  }
  writeJsonFile(FUNNEL_PATH, held)
  vi.resetModules()
  const started = await import('./funnelState.ts')
  expect(started.readFunnelState()).toEqual({
    steps: { 'play.first': 9 },
    errors: { model: { disk_full: 2 }, share: {} },
    lastScreen: 'name',
    unsent: true,
  })
})

test('who finished setup has not left it', async () => {
  noteSetupScreenShown('show')
  noteSetupComplete()
  await noteSetupQuit()
  expect(readFunnelState().setupQuit).toBeUndefined()
})

test('nothing is noted of who does not want it', async () => {
  writeSettings({ usageAnalyticsEnabled: false })
  noteSetupScreenShown('models')
  countFunnelError('models', 'step_error')
  await noteSetupQuit()
  expect(existsSync(FUNNEL_PATH)).toBe(false)
})
