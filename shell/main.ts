import { loadLocalEnv } from '../src/settings/env.ts'
import { initCrashReporting } from './crashReporting.ts'
import { openHost } from './host/openHost.ts'
import { prepareProcess } from './prepareProcess.ts'

// The desktop app begins here.

const host = await openHost()
/** A folder that can't be made, or a settings file that can't be read, ends the start only once the app can tell of it. */
let failure: unknown
try {
  prepareProcess(host)
  await initCrashReporting(host)
  loadLocalEnv()
} catch (error) {
  failure = error
}

// Loaded only now: some of its modules fix for good where things lie as soon as they are read.
const { startApp } = await import('./startApp.ts')
startApp(host, failure)
