import { lookupICloudContainer } from '../src/container/iCloudLookup.ts'
import { setResolvedICloudContainer } from '../src/container/place.ts'
import { logger } from '../src/diagnostics/logger.ts'
import type { DesktopApp } from './desktopApp.ts'

export const ICLOUD_RETRY_MS = 5 * 60_000

/** What iCloud can recover from while the app runs. */
const PASSING = ['signed-out', 'timeout', 'error']

/** Finds out where the folder shared with the phone lies. Answers whether asking again later may help. */
export async function resolveICloudContainer(lookUp = lookupICloudContainer) {
  const found = await lookUp()
  logger.info('shell.icloud_container', { ...found })
  if (found.status === 'unavailable') return PASSING.includes(found.reason)
  setResolvedICloudContainer(found.path)
  return false
}

/** Asks now, and then from time to time for as long as it may help. */
export async function followICloudContainer(app: DesktopApp, lookUp = lookupICloudContainer) {
  if (!(await resolveICloudContainer(lookUp))) return
  app.iCloudRetry = setInterval(async () => {
    if (!(await resolveICloudContainer(lookUp))) clearInterval(app.iCloudRetry)
  }, ICLOUD_RETRY_MS)
}
