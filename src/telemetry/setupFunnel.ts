import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { logger } from '../diagnostics/logger.ts'
import { readJsonFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { isUsageAnalyticsEnabled } from '../settings/switches.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { isRecord } from '../shared/isRecord.ts'
import { FUNNEL_ERROR_CODE, type FunnelReport, OTHER_ERROR } from '../shared/usageReports.ts'
import {
  clearTelemetryCounters,
  getInstallId,
  markAnalyticsChoiceMade,
  readTelemetryState,
} from './counters.ts'
import { flushTelemetryIfNeeded } from './dailyReport.ts'

// Where people get stuck in setup: kept on this Mac, and nothing is sent from here yet.

export const FUNNEL_PATH = join(WORKBENCH_HOME, 'funnel.json')

/** In the order in which setup shows them. */
export const SETUP_SCREENS = ['welcome', 'models', 'voiceMemos', 'notes', 'name', 'show'] as const
export type SetupScreen = (typeof SETUP_SCREENS)[number]

export const isSetupScreen = (value: unknown): value is SetupScreen =>
  SETUP_SCREENS.some((screen) => screen === value)

/** What only the page sees. */
export const PAGE_FUNNEL_STEPS = ['play.first'] as const

type FunnelStep =
  | `setup.${SetupScreen}.${'shown' | 'done'}`
  | 'fda.granted'
  | 'fda.skipped'
  | 'share.first'
  | (typeof PAGE_FUNNEL_STEPS)[number]

type FunnelState = Pick<FunnelReport, 'steps' | 'errors' | 'setupQuit'> & { lastScreen?: SetupScreen }

/** The one that takes in all the others included. */
const MAX_CODES_PER_STEP = 20

export function readFunnelState(): FunnelState {
  const file = readJsonFile(FUNNEL_PATH)
  return isRecord(file) && isRecord(file.steps) && isRecord(file.errors)
    ? (file as unknown as FunnelState)
    : { steps: {}, errors: {} }
}

function secondsSinceInstall() {
  getInstallId()
  const since = Date.now() - Date.parse(readTelemetryState().installCreatedAt)
  return Math.max(0, Math.round(since / 1000)) || 0
}

/** Nobody's setup may fail because it couldn't be noted. */
function change(update: (state: FunnelState) => void) {
  if (!isUsageAnalyticsEnabled()) return
  try {
    const state = readFunnelState()
    update(state)
    replaceJsonFile(FUNNEL_PATH, state)
  } catch (error) {
    logger.debug('funnel.unsaved', { message: errorMessage(error) })
  }
}

/** Only the first time counts. */
function reach({ steps }: FunnelState, reached: FunnelStep[]) {
  const seconds = secondsSinceInstall()
  for (const step of reached) steps[step] ??= seconds
}

export const markFunnelStep = (step: FunnelStep) => change((state) => reach(state, [step]))

export const countFunnelError = (screen: SetupScreen | 'share', code: string) =>
  change(({ errors }) => {
    const codes = new Map(Object.entries(errors[screen] ?? {}))
    const others = [...codes.keys()].filter((known) => known !== OTHER_ERROR)
    const isNamed =
      FUNNEL_ERROR_CODE.test(code) && (codes.has(code) || others.length < MAX_CODES_PER_STEP - 1)
    const counted = isNamed ? code : OTHER_ERROR
    errors[screen] = Object.fromEntries(codes.set(counted, (codes.get(counted) ?? 0) + 1))
  })

const done = (screen: SetupScreen) => `setup.${screen}.done` as const

export const noteSetupScreenShown = (screen: SetupScreen) =>
  change((state) => {
    const before = SETUP_SCREENS.slice(0, SETUP_SCREENS.indexOf(screen))
    reach(state, [...before.map(done), `setup.${screen}.shown`])
    state.lastScreen = screen
  })

export const noteSetupComplete = () => change((state) => reach(state, SETUP_SCREENS.map(done)))

/** Notes on which screen setup was left. */
export async function noteSetupQuit() {
  const { lastScreen, steps } = readFunnelState()
  if (!lastScreen || steps[done('show')] !== undefined) return
  change((state) => {
    state.setupQuit = { lastScreen, seconds: secondsSinceInstall() }
  })
}

export function discardFunnelState() {
  try {
    rmSync(FUNNEL_PATH, { force: true })
  } catch (error) {
    logger.debug('funnel.not_deleted', { message: errorMessage(error) })
  }
}

/** The end of setup is the user's choice whether anything may be sent. What was held until then goes now, or is deleted. */
export async function recordAnalyticsChoice() {
  try {
    markAnalyticsChoiceMade()
    const shared = isUsageAnalyticsEnabled()
    logger.info('telemetry.choice', { shared })
    if (shared) return await flushTelemetryIfNeeded()
    discardFunnelState()
    clearTelemetryCounters()
  } catch (error) {
    logger.warn('telemetry.choice_failed', { message: errorMessage(error) })
  }
}
