export const PRODUCTION_LAUNCH_DATE = new Date('2026-09-12T00:00:00-04:00')

/** Whether models, reports and share links go to the public servers, rather than to those of a developer's Mac. */
export function isProductionMode(env = process.env, now = new Date()) {
  const asked = env.PELLUCRANE_PRODUCTION
  if (asked === '1' || asked === 'true') return true
  if (asked === '0' || asked === 'false') return false
  return now >= PRODUCTION_LAUNCH_DATE
}
