import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { onTestFinished } from 'vitest'

export type Answer = (response: ServerResponse, file: Buffer, request: IncomingMessage) => void

/** The whole file, or its end when a range is asked for. */
const sendRest: Answer = (response, file, { headers }) => {
  const start = Number(/^bytes=(\d+)-$/.exec(headers.range ?? '')?.[1] ?? 0)
  const range = { 'content-range': `bytes ${start}-${file.length - 1}/${file.length}` }
  response.writeHead(start > 0 ? 206 : 200, {
    'content-length': file.length - start,
    ...(start > 0 && range),
  })
  response.end(file.subarray(start))
}

/**
 * Serves a file under every address, as the mirrors of models do, or another one under each. The first requests get the
 * answers given here.
 */
export async function startMirror(file: Buffer | ((path: string) => Buffer), ...answers: Answer[]) {
  const requests: IncomingMessage[] = []
  const server = createServer((request, response) => {
    requests.push(request)
    const answer = answers.shift() ?? sendRest
    answer(response, typeof file === 'function' ? file(request.url ?? '') : file, request)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  const { port } = server.address() as AddressInfo
  return {
    origin: `http://127.0.0.1:${port}`,
    requests,
    /** Which bytes each request asked for. */
    ranges: () => requests.map(({ headers }) => headers.range ?? 'all'),
  }
}
