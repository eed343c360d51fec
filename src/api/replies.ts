import type { ServerResponse } from 'node:http'

/** `code` is there only where the page branches on it. */
export interface ApiErrorBody {
  error: string
  code?: string
}

export function sendJson(response: ServerResponse, status: number, body: unknown) {
  response.writeHead(status, {
    'Content-Type': 'application/json; charset=utf-8',
    'Cache-Control': 'no-store',
  })
  response.end(JSON.stringify(body))
}

export function sendError(response: ServerResponse, status: number, error: string, code?: string) {
  const body: ApiErrorBody = code === undefined ? { error } : { error, code }
  sendJson(response, status, body)
}

export function sendText(response: ServerResponse, status: number, text: string) {
  response.writeHead(status, { 'Content-Type': 'text/plain; charset=utf-8' })
  response.end(text)
}
