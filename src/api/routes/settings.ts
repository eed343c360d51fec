/*
 * Reads and changes the settings over HTTP. A change is checked whole before it is written. After
 * that, held usage data may be dropped, the library is refreshed and a sync pass may be requested.
 * Both paths end in sendSettings, which builds its answer from the current state, so the reply to
 * a change shows what was really stored.
 */
import { existsSync } from 'node:fs'
import { readPackageVersion } from '../../app/buildInfo.ts'
import { devToolsEnabled } from '../../app/gates.ts'
import { logger } from '../../diagnostics/logger.ts'
import { whisperCppBin } from '../../runtime/binaries.ts'
import { whisperBin } from '../../settings/env.ts'
import { getEffectiveSettings, readSettings, writeSettings } from '../../settings/settings.ts'
import { checkSettingsPatch } from '../../settings/settingsPatch.ts'
import { isAppleNotesSyncEnabled, isUsageAnalyticsEnabled } from '../../settings/switches.ts'
import { isRecord } from '../../shared/isRecord.ts'
import {
  type SettingsResponse,
  TRANSCRIBE_BACKEND_OPTIONS,
  WHISPER_MODEL_OPTIONS,
} from '../../shared/settings.ts'
import { requestContainerSync } from '../../sync/syncCoordinator.ts'
import { dropHeldUsage } from '../../telemetry/analyticsChoice.ts'
import { answerFailures } from '../answerFailures.ts'
import { readJsonBody } from '../bodies.ts'
import { listApiModels } from '../listApiModels.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'

/**
 * Whether the two programs are present is looked up on disk for each reply, so one installed
 * meanwhile shows at the next read.
 */
function sendSettings({ server, response }: ApiCall) {
  const whisper = whisperBin()
  const whisperCpp = whisperCppBin()
  const body: SettingsResponse = {
    stored: readSettings(),
    effective: getEffectiveSettings(),
    analytics: { usageEnabled: isUsageAnalyticsEnabled() },
    options: { whisperModels: WHISPER_MODEL_OPTIONS, transcribeBackends: TRANSCRIBE_BACKEND_OPTIONS },
    meta: {
      whisperBin: whisper,
      whisperBinPresent: existsSync(whisper),
      whisperCppBin: whisperCpp,
      whisperCppBinPresent: existsSync(whisperCpp),
      folderPickerAvailable: server.hooks.pickFolder !== undefined,
      appleNotesSyncEnabled: isAppleNotesSyncEnabled(),
      devTools: devToolsEnabled(),
      freshProfile: process.env.PELLUCRANE_FRESH_PROFILE === '1',
    },
    models: listApiModels(),
  }
  sendJson(response, 200, body)
}

async function changeSettings(call: ApiCall) {
  const sent = await readJsonBody(call.request)
  // Thrown and not refused, so answerFailures replies with 500. A patch with a bad value gets 400
  // below.
  if (!isRecord(sent)) throw new Error('Settings are sent as a JSON object')
  const checked = checkSettingsPatch(sent, { now: new Date(), appVersion: readPackageVersion() })
  if (!checked.ok) return sendError(call.response, 400, checked.error)

  // Has to be read before the write, which may change the answer. Held usage is dropped when the
  // patch says false, even if reports were off already, and when they go from off to on. On to on
  // keeps it.
  const wasOff = !isUsageAnalyticsEnabled()
  writeSettings(checked.patch)
  // What was gathered while it was on isn't kept for the day it's on again, nor what was counted in between.
  if (checked.patch.usageAnalyticsEnabled === false || (wasOff && isUsageAnalyticsEnabled())) {
    dropHeldUsage()
    logger.info('telemetry.held_deleted', { from: 'settings' })
  }
  call.server.library.refresh()
  // Nobody waits for the pass, and how it went stands in the status of the sync.
  if ('syncContainerPath' in checked.patch || 'syncContainerEnabled' in checked.patch) {
    // The empty catch is needed because the promise isn't awaited: a failed pass would otherwise
    // be an unhandled rejection.
    requestContainerSync('settings').catch(() => {})
  }
  sendSettings(call)
}

export const settingsRoutes: Route[] = [
  { method: 'GET', path: '/api/settings', handle: sendSettings },
  { method: 'PUT', path: '/api/settings', handle: answerFailures(500, changeSettings) },
]
