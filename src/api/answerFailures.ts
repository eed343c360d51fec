import { shownMessage } from '../filesystem/shownMessage.ts'
import { BodyTooLargeError } from './bodies.ts'
import { sendError } from './replies.ts'
import type { Route } from './route.ts'

/** For a route whose page shows what went wrong: a failure is answered as JSON, with the route's own status for it. */
export const answerFailures =
  (status: number, handle: Route['handle']): Route['handle'] =>
  async (call) => {
    try {
      await handle(call)
    } catch (error) {
      // The server breaks off an answer that had begun, and refuses a body that is too large.
      if (call.response.headersSent || error instanceof BodyTooLargeError) throw error
      // A library that this version mustn't touch is never the request's fault.
      const isShut = call.server.startup.kind === 'newer-profile'
      sendError(call.response, isShut ? 500 : status, shownMessage(error))
    }
  }
