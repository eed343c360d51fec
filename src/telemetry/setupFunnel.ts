import { logger } from '../diagnostics/logger.ts'
import { isUsageAnalyticsEnabled } from '../settings/switches.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import {
  FUNNEL_ERROR_CODE,
  type LibrarySizeBucket,
  MAX_FUNNEL_SECONDS,
  OTHER_ERROR,
} from '../shared/usageReports.ts'
import { getInstallId, readTelemetryState } from './counters.ts'
import { type FunnelState, readFunnelState, writeFunnelState } from './funnelState.ts'
import { type FunnelErrorStep, type FunnelStep, SETUP_SCREENS, type SetupScreen } from './funnelSteps.ts'
import { scheduleFunnelSend, sendFunnelNow } from './sendFunnel.ts'

// Where people get stuck in setup and after it: ids, counts and seconds, never a title, a word or a message.

/** One of them is `OTHER_ERROR`, which counts all codes that found no room. */
const MAX_CODES_PER_STEP = 20

/** A clock that was wrong when the app came here may be years off. */
function secondsSinceInstall() {
  getInstallId()
  const since = Date.now() - Date.parse(readTelemetryState().installCreatedAt)
  return Math.min(MAX_FUNNEL_SECONDS, Math.max(0, Math.round(since / 1000))) || 0
}

const toldOf = ({ lastScreen: _, unsent: __, ...told }: FunnelState) => JSON.stringify(told)

/** Nobody's setup may fail because it couldn't be noted. */
function change(update: (state: FunnelState) => Partial<FunnelState>) {
  try {
    if (!isUsageAnalyticsEnabled()) return
    const before = readFunnelState()
    const state = { ...before, ...update(before) }
    const isNews = toldOf(state) !== toldOf(before)
    if (!isNews && state.lastScreen === before.lastScreen) return
    writeFunnelState({ ...state, ...(isNews && { unsent: true }) })
    if (isNews) scheduleFunnelSend()
  } catch (error) {
    logger.debug('funnel.unsaved', { message: errorMessage(error) })
  }
}

/** Only the first time counts. */
function reach({ steps }: FunnelState, reached: readonly FunnelStep[]) {
  const seconds = secondsSinceInstall()
  const isNew = (step: FunnelStep) => steps[step] === undefined
  return { steps: { ...steps, ...Object.fromEntries(reached.filter(isNew).map((step) => [step, seconds])) } }
}

export const markFunnelStep = (step: FunnelStep) => change((state) => reach(state, [step]))

/** How many there were at first: those who bring a large library meet other troubles. */
export const noteFirstRecordings = (librarySize: LibrarySizeBucket) =>
  change((state) => ({ librarySize, ...reach(state, ['import.first']) }))

export const countFunnelError = (step: FunnelErrorStep, code: string) =>
  change(({ errors }) => {
    const codes = new Map(Object.entries(errors[step] ?? {}))
    const others = [...codes.keys()].filter((known) => known !== OTHER_ERROR)
    const isNamed =
      FUNNEL_ERROR_CODE.test(code) && (codes.has(code) || others.length < MAX_CODES_PER_STEP - 1)
    const counted = isNamed ? code : OTHER_ERROR
    codes.set(counted, (codes.get(counted) ?? 0) + 1)
    return { errors: { ...errors, [step]: Object.fromEntries(codes) } }
  })

const done = (screen: SetupScreen) => `setup.${screen}.done` as const

export const noteSetupScreenShown = (screen: SetupScreen) =>
  change((state) => {
    const before = SETUP_SCREENS.slice(0, SETUP_SCREENS.indexOf(screen))
    return { ...reach(state, [...before.map(done), `setup.${screen}.shown`]), lastScreen: screen }
  })

export const noteSetupComplete = () => change((state) => reach(state, SETUP_SCREENS.map(done)))

/** Notes on which screen setup was left. */
export async function noteSetupQuit() {
  const { lastScreen, steps } = readFunnelState()
  if (!lastScreen || steps[done('show')] !== undefined) return
  change(() => ({ setupQuit: { lastScreen, seconds: secondsSinceInstall() } }))
  await sendFunnelNow()
}
