/*
 * Answers two HTTP routes about microphone access through optional hooks on the server state, with
 * defaults where a hook is absent.
 */
import { sendJson } from '../replies.ts'
import type { Route } from '../route.ts'
import type { ServerState } from '../serverState.ts'

const statusOf = ({ hooks }: ServerState) => hooks.microphoneStatus?.() ?? 'unknown'

export const microphoneRoutes: Route[] = [
  {
    method: 'GET',
    path: '/api/microphone',
    handle: ({ server, response }) => sendJson(response, 200, { status: statusOf(server) }),
  },
  {
    method: 'POST',
    path: '/api/microphone/request',
    leavesProfile: true,
    handle: async ({ server, response }) => {
      const granted = (await server.hooks.requestMicrophone?.()) ?? false
      // The status is read after the request has settled, not before it.
      sendJson(response, 200, { granted, status: statusOf(server) })
    },
  },
]
