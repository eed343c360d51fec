/*
 * Asks for health, settings and the library summary at once and merges them into one set of
 * answers, where a failed request becomes null or an error text.
 */
import { errorMessage } from '#shared/errorMessage.ts'
import { fetchSettings } from '../../data/api/settings.ts'
import { fetchLibrarySummary } from '../../data/api/setup.ts'
import { fetchHealth } from '../../data/api/startup.ts'
import type { SetupAnswers } from './setupStepData.ts'

export const NOTHING_READ: SetupAnswers = { settings: null, summary: null, summaryError: null, fdaOk: false }

/** Never fails. */
export async function readSetupAnswers(): Promise<SetupAnswers> {
  // Each request handles its own failure; otherwise one rejection would make Promise.all drop the
  // other two answers.
  const [health, settings, library] = await Promise.all([
    fetchHealth().catch(() => null),
    fetchSettings().catch(() => null),
    fetchLibrarySummary().then(
      (summary) => ({ summary, summaryError: null }),
      (error) => ({ summary: null, summaryError: errorMessage(error) }),
    ),
  ])
  // A failed health request gives undefined here, which counts as false.
  return { settings, ...library, fdaOk: health?.syncedStore === true }
}
