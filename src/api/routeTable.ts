import type { Route } from './route.ts'
import { libraryRoutes } from './routes/library.ts'
import { systemRoutes } from './routes/system.ts'

/** In the order in which they are tried. */
export const ROUTES: readonly Route[] = [...systemRoutes, ...libraryRoutes]
