/*
 * Tests the model routes over HTTP, with a local mirror in place of the real download source.
 * startHalfway makes that mirror hold back the second half of the file, so a test can join,
 * abandon or remove a download that is certain to be still under way. Download events are read
 * line by line from the reply body, and the requests the mirror got show whether a model was
 * fetched more than once.
 */
import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { startTestServer } from '../../../test/apiServer.ts'
import { startMirror } from '../../../test/mirror.ts'
import { takeModelsFrom } from '../../../test/takeModelsFrom.ts'
import { readLines } from '../../../web/src/lib/ndjson.ts'
import { modelFilePath } from '../../runtime/models.ts'
import { partialDownloadPath } from '../../runtime/partialDownload.ts'
import type { ModelDownloadEvent, ModelsResponse } from '../../shared/models.ts'
import { readFunnelState } from '../../telemetry/funnelState.ts'
import { beginAnalyzeRun } from '../analyzeRunRegistry.ts'

const FILE = Buffer.alloc(6_000_000, 7)

const TITLE_MODEL = 'qwen3-4b-q4_k_m'

/** With a mirror that sends half of the model, and the rest when it's told to. */
async function startHalfway(id: string) {
  let finish = () => {}
  const { origin, requests } = await startMirror(FILE, (response, file) => {
    response.writeHead(200, { 'content-length': file.length })
    response.write(file.subarray(0, file.length / 2))
    // Replaced when the mirror gets a request, so calling finish before any download has begun
    // does nothing.
    finish = () => response.end(file.subarray(file.length / 2))
  })
  takeModelsFrom(origin, FILE.length, createHash('sha256').update(FILE).digest('hex'))
  const { ask, send } = await startTestServer()

  async function* download(query = ''): AsyncGenerator<ModelDownloadEvent> {
    const { body } = await ask(`/api/models/${id}/download${query}`, { method: 'POST' })
    for await (const line of readLines(body as ReadableStream<Uint8Array>)) yield JSON.parse(line)
  }
  /** Follows the download as far as it comes. */
  async function downloadHalf() {
    const lines = download()
    for (;;) {
      // Skips progress at zero bytes. Any other event, or the end of the stream, throws instead of
      // looping on.
      const { value } = await lines.next()
      if (value?.type !== 'progress') throw new Error(`Unexpected: ${JSON.stringify(value)}`)
      if (value.receivedBytes > 0) return { lines, last: value }
    }
  }
  // Wrapped so that the call looks up finish when it is made; handing over the variable itself
  // would fix it to the empty function from before the request.
  return { send, requests, finish: () => finish(), download, downloadHalf }
}

test('who joins a download hears at once how far it is, and it outlasts the client that began it', async () => {
  const { send, requests, finish, download, downloadHalf } = await startHalfway(TITLE_MODEL)
  expect(await download('?join=1').next()).toMatchObject({ value: { type: 'idle', modelId: TITLE_MODEL } })

  const first = await downloadHalf()
  expect(first.last).toMatchObject({ modelId: TITLE_MODEL, totalBytes: FILE.length })
  const second = download('?join=1')
  expect(await second.next()).toEqual({ done: false, value: first.last })
  // Ends the first client's reading while the mirror still holds the second half, so what second
  // receives afterwards doesn't depend on that client.
  await first.lines.return(undefined)
  const { models } = (await send('GET', '/api/models')).body as ModelsResponse
  const others = ['large-v3-turbo', 'small', 'base', 'tiny', 'clap-htsat-unfused-audio']
  expect(models.map(({ id }) => id)).toEqual([...others, TITLE_MODEL])
  expect(models.filter(({ downloading }) => downloading).map(({ id }) => id)).toEqual([TITLE_MODEL])

  finish()
  const rest: ModelDownloadEvent[] = []
  for await (const event of second) rest.push(event)
  expect(rest.at(-1)).toMatchObject({ type: 'done', model: { downloaded: true, fileBytes: FILE.length } })
  expect(await download().next()).toMatchObject({ value: { type: 'done' } })
  // Four calls to download, one fetch: the first join found nothing running, the second shared the
  // running job, and the last came when the file was already there.
  expect(requests).toHaveLength(1)
})

test('a model is removed while it arrives, though not during a run: it leaves nothing, and who followed it is told', async () => {
  const { send, downloadHalf } = await startHalfway('small')
  const { lines } = await downloadHalf()
  // A registered run is enough to block the removal; nothing has to be analyzed.
  const run = beginAnalyzeRun({ percent: 10, force: false })
  expect(await send('DELETE', '/api/models/small')).toMatchObject({ status: 409 })
  run.finishFailed('Stopped')
  expect(await send('DELETE', '/api/models/small')).toEqual({ status: 200, body: { removed: 'small' } })
  expect(await lines.next()).toMatchObject({ value: { type: 'error' } })
  expect(await lines.next()).toMatchObject({ done: true })
  const path = modelFilePath('small') ?? ''
  expect([path, partialDownloadPath(path)].filter(existsSync)).toEqual([])
  expect(await send('DELETE', '/api/models/nope')).toMatchObject({ status: 400 })
  expect(await send('POST', '/api/models/nope/download')).toMatchObject({
    body: { type: 'error', error: 'Unknown Whisper model "nope"' },
  })
  // The removal accounts for cancelled, the unknown id for other: an id that is no other model's
  // is counted as a speech model's.
  expect(readFunnelState()).toMatchObject({
    steps: { 'model.download_started': expect.any(Number), 'model.download_failed': expect.any(Number) },
    errors: { model: { cancelled: 1, other: 1 } },
  })
})
