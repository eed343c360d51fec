import type { Route } from './route.ts'
import { buildRoutes } from './routes/builds.ts'

export const ROUTES: readonly Route[] = [...buildRoutes]
