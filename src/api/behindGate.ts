import { sendError } from './replies.ts'
import type { Route } from './route.ts'

/** Asked before anything of the request is read. For whoever it's shut to, there is no such route. */
export const behindGate =
  (isOpen: () => boolean, handle: Route['handle']): Route['handle'] =>
  (call) =>
    isOpen() ? handle(call) : sendError(call.response, 404, 'Not found')
