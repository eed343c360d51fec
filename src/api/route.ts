import type { IncomingMessage, ServerResponse } from 'node:http'
import type { ServerState } from './serverState.ts'
import type { Work } from './workInHand.ts'

/** One request as a route gets it. */
export interface ApiCall {
  server: ServerState
  request: IncomingMessage
  response: ServerResponse
  url: URL
  /** The named segments of the route's path, decoded. */
  params: Readonly<Record<string, string>>
}

export interface Route {
  method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** `/api/recordings/:id/audio`: a name stands for exactly one segment. The first route that matches answers. */
  path: string
  /** It changes nothing that a snapshot holds, so a restore needn't wait for it, however long it takes. */
  leavesProfile?: true
  /** It changes what a snapshot holds, though it's only a question. */
  changesProfile?: true
  /** It's for the take being recorded, which loses nothing while another profile is only about to take this one's place. */
  isOfOpenTake?: true
  /** It's answered even while others write to the library index: somebody wants to sing, or to stop what runs. */
  isUrgent?: true
  /** What its user would call it, where it may take a while. */
  work?: Work
  handle: (call: ApiCall) => Promise<void> | void
}
