/*
 * Exercises the processing routes through a running test server. The first test keeps the
 * transcriber from finishing, so that a request is still at work while its client leaves and a
 * second one asks for the same take. The held command is let go only after the second request has
 * been refused, and from then on the same request is repeated until it gets through. The second
 * test asks for a recording that isn't there, once for each form of reply.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { startTestServer } from '../../../test/apiServer.ts'
import { HEARD, makeMemoLibrary, TITLE } from '../../../test/memoLibrary.ts'
import { makeHeldCommand } from '../../../test/standIns.ts'
import { readLines } from '../../../web/src/lib/ndjson.ts'
import { makeTempFolder, removeFolder } from '../../filesystem/tempFolder.ts'
import { whisperCppBin } from '../../runtime/binaries.ts'

/** Lets no take be written down before it's told to. */
function holdWhisper() {
  const folder = makeTempFolder('pellucrane-held-')
  // The path of the real tool goes into the script before the variable is stubbed, so the held
  // command ends up running the real one with the same arguments.
  const whisper = makeHeldCommand(folder, 'whisper-cli', `exec '${whisperCppBin()}' "$@"`)
  vi.stubEnv('WHISPER_CPP_BIN', whisper.path)
  onTestFinished(() => {
    vi.unstubAllEnvs()
    removeFolder(folder)
  })
  return whisper.release
}

test('a take is processed line by line and by one request at a time, also when its client has gone', async () => {
  await makeMemoLibrary(['memo-1'])
  const { ask, send } = await startTestServer()
  // Held before the first request, or the take might be done before the second one asks.
  const release = holdWhisper()
  const { body } = await ask('/api/recordings/memo-1/process?stream=1', { method: 'POST' })
  const lines = readLines(body as ReadableStream<Uint8Array>)
  expect(JSON.parse((await lines.next()).value ?? '')).toEqual({
    type: 'progress',
    phase: 'classifying',
    percent: 5,
    message: null,
  })
  // Ends the reading early, as a client does that goes away.
  await lines.return(undefined)
  // %2D is an encoded hyphen, so this names memo-1 too and has to meet the same entry. It also
  // asks for a new title, which transcribeOnly overrules.
  const again = () => send('POST', '/api/recordings/memo%2D1/process?transcribeOnly=1&retitle=1')
  expect(await again()).toEqual({
    status: 409,
    body: { error: 'This recording is already being processed.' },
  })
  release()
  // Polled, because 409 goes on until the first request has cleaned up. The first call that gets
  // through does a whole run of its own.
  await expect.poll(again).toMatchObject({
    status: 200,
    body: {
      id: 'memo-1',
      analysis: { contentStyle: expect.any(String), status: 'ready' },
      suggestedTitle: expect.stringContaining(TITLE),
      titleOk: true,
      titleError: null,
      phoneSync: null,
    },
  })
  expect(await send('GET', '/api/recordings/memo-1')).toMatchObject({ body: { transcript: { text: HEARD } } })
})

test('a failure is told in the form that was asked for', async () => {
  await makeMemoLibrary(['memo-1'])
  const { ask, send } = await startTestServer()
  const error = 'Recording not found'
  expect(await send('POST', '/api/recordings/none/process')).toEqual({ status: 500, body: { error } })
  expect(await send('POST', '/api/recordings/none/analyze')).toEqual({ status: 500, body: { error } })
  const reply = await ask('/api/recordings/none/process', {
    method: 'POST',
    headers: { Accept: 'application/x-ndjson' },
  })
  // A stream has begun with 200 before the work fails, so the failure can only be told as a line.
  expect([reply.status, await reply.text()]).toEqual([200, `{"type":"error","error":"${error}"}\n`])
})
