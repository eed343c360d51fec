/*
 * Lets a client read the state of the container sync and start a pass by hand. A pass is awaited
 * within its request, and the reply is the same status that the read route gives.
 */
import { shownMessage } from '../../filesystem/shownMessage.ts'
import { buildContainerStatus, readSyncProgress } from '../../sync/containerStatus.ts'
import { requestContainerSync } from '../../sync/syncCoordinator.ts'
import { answerFailures } from '../answerFailures.ts'
import { sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'

const sendStatus = ({ server, response }: ApiCall) =>
  sendJson(response, 200, buildContainerStatus(server.withIndex))

async function syncNow(call: ApiCall) {
  try {
    await requestContainerSync('manual')
  } catch (error) {
    // The status is built after the failure, so it already holds this error as lastError.
    const failed = { error: shownMessage(error), status: buildContainerStatus(call.server.withIndex) }
    return sendJson(call.response, 500, failed)
  }
  // Reached only after a pass that succeeded, so that the library shows what it brought in.
  call.server.library.refresh()
  sendStatus(call)
}

export const containerSyncRoutes: Route[] = [
  {
    method: 'GET',
    path: '/api/sync/progress',
    handle: ({ response }) => sendJson(response, 200, readSyncProgress()),
  },
  { method: 'GET', path: '/api/sync/container', handle: answerFailures(500, sendStatus) },
  { method: 'POST', path: '/api/sync/container/scan', handle: answerFailures(500, syncNow) },
]
