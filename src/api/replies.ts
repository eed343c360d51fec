import type { ServerResponse } from 'node:http'

/** `code` is there only where the page branches on it. */
export interface ApiErrorBody {
  error: string
  code?: string
}

/** The length is told, so that HEAD gets the same headers as GET. */
function send(response: ServerResponse, status: number, text: string, headers: Record<string, string>) {
  const body = Buffer.from(text)
  response.writeHead(status, { ...headers, 'Content-Length': body.length })
  response.end(body)
}

export function sendJson(response: ServerResponse, status: number, body: unknown) {
  send(response, status, JSON.stringify(body), {
    'Content-Type': 'application/json; charset=utf-8',
    'Cache-Control': 'no-store',
  })
}

export function sendError(response: ServerResponse, status: number, error: string, code?: string) {
  const body: ApiErrorBody = code === undefined ? { error } : { error, code }
  sendJson(response, status, body)
}

export function sendText(response: ServerResponse, status: number, text: string) {
  send(response, status, text, { 'Content-Type': 'text/plain; charset=utf-8' })
}
