/*
 * Boils the stored funnel records down to one summary: installs per step, error codes per failing
 * step and a tally of last screens. The loader fetches and parses the records; the summary only
 * counts what it's handed, so each record stands for one install.
 */
import { addCounts, type Counts, noCounts } from './counts.ts'
import {
  FUNNEL_ERROR_STEPS,
  FUNNEL_PREFIX,
  FUNNEL_STEPS,
  parseStoredFunnel,
  type StoredFunnel,
} from './funnel.ts'
import { loadRecords, type SpacesConfig } from './spaces.ts'

/** Where new users get stuck: how many installs reached each step, what failed, and which screen was their last. */
export function summarizeFunnel(records: readonly StoredFunnel[]) {
  const errors = FUNNEL_ERROR_STEPS.map((step) => {
    const codes = noCounts()
    // A record without errors at this step adds nothing. Steps whose tally stays empty are left
    // out of the answer below.
    for (const record of records) addCounts(codes, record.errors[step] ?? {})
    return [step, codes] as const
  })
  const lastScreens: Counts = {}
  for (const { setupQuit } of records) if (setupQuit) addCounts(lastScreens, { [setupQuit.lastScreen]: 1 })
  return {
    installCount: records.length,
    steps: FUNNEL_STEPS.map((step) => ({
      ...step,
      installs: records.filter(({ steps }) => step.id in steps).length,
    })),
    errors: Object.fromEntries(errors.filter(([, codes]) => Object.keys(codes).length > 0)),
    lastScreens,
  }
}

export const loadFunnelRecords = (config: SpacesConfig) =>
  loadRecords(config, FUNNEL_PREFIX, parseStoredFunnel)
