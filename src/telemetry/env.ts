import { arch, release, type } from 'node:os'
import { appVersion } from '../app/buildInfo.ts'
import { detectMachineProfile } from '../runtime/hardware.ts'
import { hostPlatform } from '../runtime/hostPlatform.ts'
import { getEffectiveSettings } from '../settings/settings.ts'
import type { TelemetryEnv } from '../shared/usageReports.ts'

/** The build and the kind of Mac that a report comes from. */
export function buildTelemetryEnv(): TelemetryEnv {
  const { transcribeBackend, whisperModel } = getEffectiveSettings()
  return {
    appVersion: appVersion(),
    osVersion: `${type()} ${release()}`,
    platform: hostPlatform(),
    arch: arch(),
    ramGiB: Math.round(detectMachineProfile().totalMemoryGiB),
    whisperBackend: transcribeBackend,
    whisperModel,
  }
}
