import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { readBuildInfo } from '../src/app/buildInfo.ts'
import {
  CRASH_REPORT_ADDRESS_FILE,
  crashReportBuildIdentity,
  crashReportingOptions,
} from '../src/diagnostics/crashReports.ts'
import { createErrorForwarder } from '../src/diagnostics/errorForwarder.ts'
import { setLogErrorListener } from '../src/diagnostics/logger.ts'
import { scrubEvent } from '../src/diagnostics/scrubEvent.ts'
import { isDiagnosticsEnabled } from '../src/settings/switches.ts'
import { getInstallId } from '../src/telemetry/counters.ts'
import type { ShellHost } from './host/shellHost.ts'

/** Empty where there is none. */
export function resolveCrashReportDsn(
  { resourcesFolder, appFolder }: Pick<ShellHost, 'appFolder' | 'resourcesFolder'>,
  env = process.env,
) {
  if (env.CRASH_REPORT_DSN) return env.CRASH_REPORT_DSN
  for (const folder of [resourcesFolder, join(appFolder, 'resources')]) {
    try {
      const address = readFileSync(join(folder, CRASH_REPORT_ADDRESS_FILE), 'utf8').trim()
      if (address) return address
    } catch {
      // The other one may be there.
    }
  }
  return ''
}

/** Without an answer nobody agreed. */
function consented() {
  try {
    return isDiagnosticsEnabled()
  } catch {
    return false
  }
}

function installIdOrNull() {
  try {
    return getInstallId()
  } catch {
    return null
  }
}

/** Early, so that a start that fails is told of, too. Nothing leaves the Mac without the user's consent at that moment. */
export async function initCrashReporting(host: ShellHost) {
  const dsn = host.isPackaged ? resolveCrashReportDsn(host) : ''
  if (!dsn) return
  const home = homedir()
  const capture = await host.startCrashReports(
    crashReportingOptions({
      dsn,
      ...crashReportBuildIdentity(host.version, readBuildInfo()),
      consented,
      scrub: (event) => scrubEvent(event, { home, installId: installIdOrNull() }),
    }),
  )
  setLogErrorListener(createErrorForwarder({ consented, home, capture }))
}
