import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'

/** An empty file in the user's own home folder, so that no Start over takes it away. */
export const TESTER_MARKER_PATH = join(homedir(), '.pellucrane-tester')

/** Whether the app runs from its sources, and not as users get it. */
export const devToolsEnabled = (env = process.env) => env.PELLUCRANE_PACKAGED !== '1'

/** Whether the tester tools are open here. */
export const testerMac = (markerPath = TESTER_MARKER_PATH) => devToolsEnabled() || existsSync(markerPath)

/** Whether the first-use show waits for an OK after each title. */
export const showTestMode = () => process.env.PELLUCRANE_SHOW_TEST === '1'
