import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { logger } from '../diagnostics/logger.ts'
import { readJsonFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { isRecord } from '../shared/isRecord.ts'
import { FUNNEL_ERROR_CODE, type FunnelReport, LIBRARY_SIZE_BUCKETS } from '../shared/usageReports.ts'
import { isCount } from './counters.ts'
import { isFunnelErrorStep, isFunnelStep, isSetupScreen, type SetupScreen } from './funnelSteps.ts'

export const FUNNEL_PATH = join(WORKBENCH_HOME, 'funnel.json')

export interface FunnelState
  extends Readonly<Pick<FunnelReport, 'steps' | 'errors' | 'librarySize' | 'setupQuit'>> {
  /** Where setup stands. It's told only once the app is quit there. */
  readonly lastScreen?: SetupScreen
  /** Whether the control plane still lacks some of it. */
  readonly unsent?: boolean
}

const NOTHING: FunnelState = { steps: {}, errors: {} }

function countsOf(raw: unknown, isKnown: (key: string) => boolean) {
  const entries = Object.entries(isRecord(raw) ? raw : {})
  return Object.fromEntries(
    entries.filter((entry): entry is [string, number] => isKnown(entry[0]) && isCount(entry[1])),
  )
}

/** Another version may have written the file, and the control plane refuses a whole report for one value it doesn't know. */
function parseState(file: unknown): FunnelState {
  if (!isRecord(file)) return NOTHING
  const { steps, errors, lastScreen, setupQuit: quit, unsent } = file
  const librarySize = LIBRARY_SIZE_BUCKETS.find((bucket) => bucket === file.librarySize)
  const errorSteps = Object.entries(isRecord(errors) ? errors : {}).filter(([step]) =>
    isFunnelErrorStep(step),
  )
  return {
    steps: countsOf(steps, isFunnelStep),
    errors: Object.fromEntries(
      errorSteps.map(([step, codes]) => [step, countsOf(codes, (code) => FUNNEL_ERROR_CODE.test(code))]),
    ),
    ...(librarySize && { librarySize }),
    ...(isRecord(quit) &&
      isSetupScreen(quit.lastScreen) &&
      isCount(quit.seconds) && { setupQuit: { lastScreen: quit.lastScreen, seconds: quit.seconds } }),
    ...(isSetupScreen(lastScreen) && { lastScreen }),
    ...(unsent === true && { unsent }),
  }
}

/** Only this process changes it, and what a full disk keeps from the file is told all the same. */
let held: FunnelState | undefined

export function readFunnelState() {
  held ??= parseState(readJsonFile(FUNNEL_PATH))
  return held
}

export function writeFunnelState(state: FunnelState) {
  held = state
  try {
    replaceJsonFile(FUNNEL_PATH, state)
  } catch (error) {
    logger.debug('funnel.unsaved', { message: errorMessage(error) })
  }
}

export function discardFunnelState() {
  held = NOTHING
  try {
    rmSync(FUNNEL_PATH, { force: true })
  } catch (error) {
    logger.debug('funnel.not_deleted', { message: errorMessage(error) })
  }
}
