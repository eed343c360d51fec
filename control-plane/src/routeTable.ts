/*
 * Joins the route lists of eight areas into one flat table. The test with hostile requests hands
 * the same table to its generator of random requests, so a route added here is offered there, too.
 */
import type { Route } from './route.ts'
import { buildRoutes } from './routes/builds.ts'
import { deviceRoutes } from './routes/devices.ts'
import { helpWordsRoutes } from './routes/helpWords.ts'
import { phoneUploadRoutes } from './routes/phoneUploads.ts'
import { shareRoutes } from './routes/shares.ts'
import { signupRoutes } from './routes/signups.ts'
import { supportRoutes } from './routes/support.ts'
import { telemetryRoutes } from './routes/telemetry.ts'

export const ROUTES: readonly Route[] = [
  ...deviceRoutes,
  ...shareRoutes,
  ...phoneUploadRoutes,
  ...helpWordsRoutes,
  ...buildRoutes,
  ...telemetryRoutes,
  ...supportRoutes,
  ...signupRoutes,
]
