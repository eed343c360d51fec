import type { ServerResponse } from 'node:http'
import { errorMessage } from '../shared/errorMessage.ts'

/**
 * Answers with one JSON object on each line, as it happens; what the work resolves to is the last one. The status is sent
 * before anything is known, so a failure is told on a line too. A client that goes away doesn't end the work.
 */
export async function streamLines<Event extends object>(
  response: ServerResponse,
  cacheControl: string,
  work: (send: (event: Event) => void) => Promise<Event>,
) {
  response.writeHead(200, {
    'Content-Type': 'application/x-ndjson; charset=utf-8',
    'Cache-Control': cacheControl,
  })
  response.flushHeaders()
  const send = (event: object) => void response.write(`${JSON.stringify(event)}\n`)
  try {
    send(await work(send))
  } catch (error) {
    send({ type: 'error', error: errorMessage(error) })
  }
  response.end()
}
