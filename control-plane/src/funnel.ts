/*
 * Defines the steps of the funnel and checks the reports that hold them. Step ids are derived from
 * the list of screens, and the checks use the same lists, so a screen added there is accepted in
 * steps, errors and setupQuit at once. Checking stops at the first fault, whose text becomes the
 * error. Stored records go through the same check when they are read, so taking a screen or step
 * away makes those that name it unreadable.
 */
import { isRecord } from '../../src/shared/isRecord.ts'
import {
  FUNNEL_ERROR_CODE,
  type FunnelReport,
  LIBRARY_SIZE_BUCKETS,
  MAX_FUNNEL_SECONDS,
  OTHER_ERROR,
} from '../../src/shared/usageReports.ts'
import {
  isReportDay,
  isTextUpTo,
  isValidInstallId,
  isWholeUpTo,
  type Marked,
  parseMarked,
  parseShortString,
  unexpectedField,
} from './reportFields.ts'

export const FUNNEL_PREFIX = 'telemetry-funnel/'

/** One record an install, whatever letters its id was sent in. */
export const funnelObjectKey = (installId: string) => `${FUNNEL_PREFIX}${installId.toLowerCase()}.json`

/** Older apps are still about, so this list also has the screens that setup no longer shows: "help" and "ready". */
export const SETUP_SCREENS = [
  'welcome',
  'models',
  'help',
  'voiceMemos',
  'notes',
  'name',
  'show',
  'ready',
] as const

export interface FunnelStep {
  id: string
  /** Off the main road. */
  side?: true
}

/** What happens between the first sight of a screen and the next one. */
const STEPS_ON_SCREEN: Partial<Record<(typeof SETUP_SCREENS)[number], FunnelStep[]>> = {
  models: [
    { id: 'model.download_started' },
    { id: 'model.download_finished' },
    { id: 'model.download_failed', side: true },
  ],
  voiceMemos: [{ id: 'fda.granted' }, { id: 'fda.skipped', side: true }],
}

const FIRSTS = ['import', 'transcribe', 'title', 'play', 'keep', 'share']

/**
 * Order counts here. For "models" this gives setup.models.shown, the three model steps, then
 * setup.models.done; a screen without steps of its own gives just the pair.
 */
export const FUNNEL_STEPS: readonly FunnelStep[] = [
  ...SETUP_SCREENS.flatMap((screen) => [
    { id: `setup.${screen}.shown` },
    ...(STEPS_ON_SCREEN[screen] ?? []),
    { id: `setup.${screen}.done` },
  ]),
  ...FIRSTS.map((what) => ({ id: `${what}.first` })),
]

export const FUNNEL_STEP_IDS = FUNNEL_STEPS.map(({ id }) => id)

/** Where an error may be counted. */
export const FUNNEL_ERROR_STEPS: readonly string[] = [...SETUP_SCREENS, 'model', 'share', 'import']

/** Besides the one that takes in all the others. */
const MAX_CODES_PER_STEP = 20
const MAX_ERROR_COUNT = 1_000_000
const NAMED_CHARS = 40

const VERSION = /^[\w.+-]{1,40}$/
const REPORT_FIELDS = [
  'installId',
  'sentAt',
  'appVersion',
  'firstSeen',
  'steps',
  'errors',
  'librarySize',
  'setupQuit',
]

type FunnelCheck = { ok: true; record: FunnelReport } | { ok: false; error: string }

/**
 * Zero and the maximum itself both pass.
 */
const isSeconds = (value: unknown) => isWholeUpTo(value, MAX_FUNNEL_SECONDS)

function faultInSteps(steps: Record<string, unknown>) {
  for (const [id, seconds] of Object.entries(steps)) {
    // Looked up in a list and not as a key of an object, so "constructor" isn't taken for a step.
    // The sender's text is cut to 40 characters before it goes into the error.
    if (!FUNNEL_STEP_IDS.includes(id)) return `unknown step: ${id.slice(0, NAMED_CHARS)}`
    if (!isSeconds(seconds)) return `step ${id} must be whole seconds`
  }
  return null
}

function faultInErrors(errors: Record<string, unknown>) {
  for (const [step, codes] of Object.entries(errors)) {
    if (!FUNNEL_ERROR_STEPS.includes(step)) return `unknown error step: ${step.slice(0, NAMED_CHARS)}`
    if (!isRecord(codes)) return `errors for ${step} are invalid`
    // The catch-all code is left out of the count, so 20 named codes and "other" make 21 entries
    // that pass. The loop below still checks its number.
    const named = Object.keys(codes).filter((code) => code !== OTHER_ERROR)
    if (named.length > MAX_CODES_PER_STEP) return `errors for ${step} are invalid`
    for (const [code, count] of Object.entries(codes)) {
      if (!FUNNEL_ERROR_CODE.test(code)) return 'error codes must be short stable ids'
      if (!isWholeUpTo(count, MAX_ERROR_COUNT)) return 'error counts must be whole numbers'
    }
  }
  return null
}

/**
 * Both fields have to be there: a missing one is undefined, which neither check takes.
 */
const isSetupQuit = (quit: unknown) =>
  isRecord(quit) &&
  unexpectedField(quit, ['lastScreen', 'seconds']) === undefined &&
  SETUP_SCREENS.some((screen) => screen === quit.lastScreen) &&
  isSeconds(quit.seconds)

/** The first thing wrong with a report, or null. */
function faultIn(raw: unknown) {
  if (!isRecord(raw)) return 'payload must be a JSON object'
  // Comes before the known fields, so an unknown one is reported even when others are wrong too.
  const unexpected = unexpectedField(raw, REPORT_FIELDS)
  if (unexpected !== undefined) return `unexpected field: ${unexpected}`
  if (!isValidInstallId(raw.installId)) return 'installId must be a UUID'
  if (!isTextUpTo(raw.sentAt, 40)) return 'sentAt must be an ISO timestamp'
  if (!parseShortString(raw.appVersion, VERSION)) return 'appVersion is required'
  if (!isReportDay(raw.firstSeen)) return 'firstSeen must be YYYY-MM-DD'
  if (!isRecord(raw.steps)) return 'steps must be an object'
  const wrongStep = faultInSteps(raw.steps)
  if (wrongStep) return wrongStep
  if (!isRecord(raw.errors)) return 'errors must be an object'
  const wrongError = faultInErrors(raw.errors)
  if (wrongError) return wrongError
  // Left out it passes, while null is refused. The same goes for setupQuit below.
  if (raw.librarySize !== undefined && !LIBRARY_SIZE_BUCKETS.some((bucket) => bucket === raw.librarySize)) {
    return 'librarySize must be a bucket'
  }
  return raw.setupQuit === undefined || isSetupQuit(raw.setupQuit) ? null : 'setupQuit is invalid'
}

/** Every field is either known and right or the report is refused, so what passes is kept as it was sent. */
export function validateFunnelRecord(raw: unknown): FunnelCheck {
  // The cast rests on faultIn having looked at every field. A field added to FunnelReport needs a
  // check there and its name in REPORT_FIELDS, or reports that have it are refused.
  const error = faultIn(raw)
  return error === null ? { ok: true, record: raw as FunnelReport } : { ok: false, error }
}

export type StoredFunnel = FunnelReport & Marked

export const parseStoredFunnel = (raw: unknown): StoredFunnel | null =>
  parseMarked(raw, (report) => {
    // The mark has been taken off by now; with it the report would be refused, since it isn't
    // among the known fields.
    const check = validateFunnelRecord(report)
    return check.ok ? check.record : null
  })
