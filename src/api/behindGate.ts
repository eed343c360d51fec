import { sendError } from './replies.ts'
import type { Route } from './route.ts'

/** For whoever the gate is shut to, there are no such routes. It's asked before anything of the request is read. */
export const behindGate = (isOpen: () => boolean, routes: readonly Route[]): Route[] =>
  routes.map((route) => ({
    ...route,
    handle: (call) => (isOpen() ? route.handle(call) : sendError(call.response, 404, 'Not found')),
  }))
