/** In the order in which setup shows them. */
export const SETUP_SCREENS = ['welcome', 'models', 'voiceMemos', 'notes', 'name', 'show'] as const
export type SetupScreen = (typeof SETUP_SCREENS)[number]

export const isSetupScreen = (value: unknown): value is SetupScreen =>
  SETUP_SCREENS.some((screen) => screen === value)

/** What only the page sees. */
export const PAGE_FUNNEL_STEPS = ['play.first'] as const

const FUNNEL_STEPS = [
  ...SETUP_SCREENS.flatMap((screen) => [`setup.${screen}.shown`, `setup.${screen}.done`] as const),
  'model.download_started',
  'model.download_finished',
  'model.download_failed',
  'fda.granted',
  'fda.skipped',
  'import.first',
  'transcribe.first',
  'title.first',
  ...PAGE_FUNNEL_STEPS,
  'keep.first',
  'share.first',
] as const
export type FunnelStep = (typeof FUNNEL_STEPS)[number]

export const isFunnelStep = (value: string) => FUNNEL_STEPS.some((step) => step === value)

/** Where errors are counted. */
const FUNNEL_ERROR_STEPS = [...SETUP_SCREENS, 'model', 'share', 'import'] as const
export type FunnelErrorStep = (typeof FUNNEL_ERROR_STEPS)[number]

export const isFunnelErrorStep = (value: string) => FUNNEL_ERROR_STEPS.some((step) => step === value)
