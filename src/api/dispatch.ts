import type { IncomingMessage, ServerResponse } from 'node:http'
import { APP_DISPLAY_NAME } from '../app/product.ts'
import { type ProRouteContext, proFeatures } from '../app/proFeatures.ts'
import { logger } from '../diagnostics/logger.ts'
import { shownMessage } from '../filesystem/shownMessage.ts'
import { matchPath } from '../shared/matchPath.ts'
import { BodyTooLargeError, readJsonBody } from './bodies.ts'
import { isSameOriginRequest } from './guard.ts'
import { sendError, sendJson, sendText } from './replies.ts'
import type { ApiCall, Route } from './route.ts'
import type { ServerState } from './serverState.ts'
import { tryServeStatic } from './staticFiles.ts'

/**
 * After two slashes, of either kind, the path's first name would be taken for a host. The Host header has no part in it:
 * the guard knows this machine also by names that can't stand in a URL.
 */
const parseUrl = ({ url = '/' }: IncomingMessage) => new URL(url.replace(/^[/\\]+/, '/'), 'http://localhost')

const WRITING_METHODS = ['POST', 'DELETE', 'PATCH', 'PUT']

const REFUSALS = {
  restore: 'A snapshot is being restored. Try again in a moment.',
  'start over': `${APP_DISPLAY_NAME} is starting over. Try again in a moment.`,
}

function findRoute(routes: readonly Route[], method: string, pathname: string) {
  for (const route of routes) {
    const params = route.method === method && matchPath(route.path, pathname)
    if (params) return { route, params }
  }
  return null
}

/** Also when its client has gone, a change is in hand until its work has ended. */
async function answerChange(route: Route, call: ApiCall) {
  const { changesInHand } = call.server
  changesInHand.set(call.request, route)
  try {
    await route.handle(call)
  } finally {
    changesInHand.delete(call.request)
  }
}

async function answerRequest(
  server: ServerState,
  routes: readonly Route[],
  request: IncomingMessage,
  response: ServerResponse,
) {
  if (!isSameOriginRequest(request)) return sendText(response, 403, 'Forbidden')
  const { method = 'GET' } = request
  if (method === 'OPTIONS') {
    response.writeHead(204)
    response.end()
    return
  }
  const url = parseUrl(request)
  const { pathname } = url
  const isReading = method === 'GET' || method === 'HEAD'
  const found = findRoute(routes, isReading ? 'GET' : method, pathname)
  const isChange = isReading ? found?.route.changesProfile : found && !found.route.leavesProfile
  const canWait = isChange && !found?.route.isOfOpenTake && !found?.route.isUrgent
  // Before all else, as if the request had come only afterwards: a restore may have begun meanwhile.
  if (canWait && !server.replacedBy && server.startup.kind === 'ok') await server.indexQueue.wait(request)
  if (server.replacedBy && WRITING_METHODS.includes(method) && !found?.route.isOfOpenTake) {
    return sendError(response, 409, REFUSALS[server.replacedBy], 'busy')
  }
  const context: ProRouteContext = {
    method,
    pathname,
    url,
    request,
    response,
    readJsonBody,
    sendJson,
    findRecording: (_source, id) => server.library.find(decodeURIComponent(id)),
    source: server.library.source,
  }
  if (await proFeatures()?.handleApiRoute(context)) return

  if (!isReading && !WRITING_METHODS.includes(method)) return sendText(response, 405, 'Method Not Allowed')
  if (found) {
    const { route, params } = found
    const call = { server, request, response, url, params }
    return isChange ? answerChange(route, call) : route.handle(call)
  }
  if (isReading && !pathname.startsWith('/api') && tryServeStatic(response, pathname)) return
  sendText(response, 404, 'Not Found')
}

const STILL_SENDING_MS = 5000

/**
 * A client may go on sending a body that was refused, and reads the answer only after that. It gets some time to; what
 * arrives is dropped.
 */
function closeIfStillSending(request: IncomingMessage) {
  if (request.complete) return
  const timer = setTimeout(() => {
    if (!request.complete) request.destroy()
  }, STILL_SENDING_MS)
  timer.unref()
}

/** Answers every request, whatever a route does with it. */
export function requestHandler(server: ServerState, routes: readonly Route[]) {
  return async (request: IncomingMessage, response: ServerResponse) => {
    response.once('finish', () => closeIfStillSending(request))
    try {
      await answerRequest(server, routes, request, response)
    } catch (error) {
      if (error instanceof BodyTooLargeError && !response.headersSent) {
        return sendError(response, 413, error.message)
      }
      const path = request.url?.replace(/\?.*/s, '')
      const message = error instanceof Error ? error.message : 'Internal error'
      logger.error('api.request_failed', {
        method: request.method,
        path,
        message,
        ...(error instanceof Error && { stack: error.stack }),
      })
      if (!response.headersSent)
        sendText(response, 500, error instanceof Error ? shownMessage(error) : message)
      // Half an answer must not pass for a whole one.
      else if (!response.writableEnded) response.destroy()
    }
  }
}
