import { AppleNotesAutomationError } from '../apple-notes/osascript.ts'
import { answerFailures } from './answerFailures.ts'
import { sendError } from './replies.ts'
import type { Route } from './route.ts'

/** For a route that asks Apple Notes: the code tells a refusal, which the user can take back, from any other failure. */
export const answerNotesFailures = (handle: Route['handle']) =>
  answerFailures(500, async (call) => {
    try {
      await handle(call)
    } catch (error) {
      if (!(error instanceof AppleNotesAutomationError)) throw error
      sendError(call.response, error.code === 'not_authorized' ? 403 : 500, error.message, error.code)
    }
  })
