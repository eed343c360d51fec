import { EventEmitter, once } from 'node:events'
import { sendText } from '../src/api/replies.ts'
import type { Route } from '../src/api/route.ts'

/** A change that tells when it "arrived", and is answered at "answer". */
export function slowChange() {
  const events = new EventEmitter()
  const route: Route = {
    method: 'PUT',
    path: '/api/change',
    handle: async ({ response }) => {
      const answer = once(events, 'answer')
      events.emit('arrived')
      await answer
      sendText(response, 200, 'kept')
    },
  }
  return { events, route }
}
