import type { ServerResponse } from 'node:http'

/** `code` is there only where the page branches on it. */
export interface ApiErrorBody {
  error: string
  code?: string
}

/** The length is told, so that HEAD gets the same headers as GET. */
function send(response: ServerResponse, status: number, body: Buffer, headers: Record<string, string>) {
  response.writeHead(status, { ...headers, 'Content-Length': body.length })
  response.end(body)
}

export function sendJsonBytes(response: ServerResponse, status: number, json: Buffer) {
  send(response, status, json, {
    'Content-Type': 'application/json; charset=utf-8',
    'Cache-Control': 'no-store',
  })
}

export function sendJson(response: ServerResponse, status: number, body: unknown) {
  sendJsonBytes(response, status, Buffer.from(JSON.stringify(body)))
}

export function sendError(response: ServerResponse, status: number, error: string, code?: string) {
  const body: ApiErrorBody = code === undefined ? { error } : { error, code }
  sendJson(response, status, body)
}

export function sendText(response: ServerResponse, status: number, text: string) {
  send(response, status, Buffer.from(text), { 'Content-Type': 'text/plain; charset=utf-8' })
}
