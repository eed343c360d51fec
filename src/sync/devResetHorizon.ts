import { join } from 'node:path'
import { replaceFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'

export const DEV_RESET_HORIZON_PATH = join(WORKBENCH_HOME, 'dev-reset-horizon.json')

/** Notes when a developer emptied the library: what was sorted before stays out of it when other devices tell it again. */
export const writeDevResetHorizon = (at = new Date(), path = DEV_RESET_HORIZON_PATH) =>
  replaceFile(path, `${JSON.stringify({ at: at.toISOString() })}\n`)
