/*
 * Downloads one small file from mirrors whose answers are set request by request. The first tests
 * call downloadWithMirrors with a path of their own, the later ones go through downloadModelFile
 * and downloadModel, after takeModelsFrom has pointed the models at a mirror. What a failed call
 * leaves in the partial file is the start of the next, so the order of the calls matters, and the
 * ranges a mirror was asked for tell what was kept.
 */
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { type Answer, startMirror } from '../../test/mirror.ts'
import { stopClock } from '../../test/stoppedClock.ts'
import { takeModelsFrom } from '../../test/takeModelsFrom.ts'
import { logger } from '../diagnostics/logger.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import type { DownloadProgress } from '../shared/models.ts'
import { downloadModel, downloadModelFile, downloadWithMirrors } from './modelDownload.ts'
import { LOCAL_TITLE_MODEL_SPEC, modelFilePath } from './models.ts'
import { partialDownloadBytes, partialDownloadPath } from './partialDownload.ts'
import { removeModel } from './removeModel.ts'

/**
 * 250 numbers of four bytes make 1000 bytes. No two numbers are the same, so a piece that is
 * missing, doubled or in the wrong place fails the comparison.
 */
const FILE = Buffer.from(Uint32Array.from({ length: 250 }, (_, at) => at).buffer)

let destPath: string

beforeEach(() => {
  const folder = makeTempFolder('pellucrane-download-')
  onTestFinished(() => removeFolder(folder))
  // The folder "models" isn't made here: downloadWithMirrors has to do that itself.
  destPath = join(folder, 'models', 'model.bin')
})

/**
 * The least size is half of FILE, far above an excuse of a few bytes. The options come last, so a
 * test can replace any of these.
 */
const download = (urls: string[], options = {}) =>
  downloadWithMirrors({ id: 'model', urls, destPath, minBytes: 500, ...options })

const headed =
  (
    status: number,
    headers: Record<string, string | number>,
    send: (file: Buffer) => Buffer | string,
  ): Answer =>
  (response, file) =>
    response.writeHead(status, headers).end(send(file))

/** Ends the connection after so many bytes, as a lost network does. */
const cutAfter =
  (bytes: number, headers: Record<string, number> = { 'content-length': FILE.length }): Answer =>
  (response, file) => {
    response.writeHead(200, headers)
    // The socket ends in the callback, after the bytes were written. The response itself is never
    // ended, so where no size was announced the client still sees that the proper end is missing.
    response.write(file.subarray(0, bytes), () => response.socket?.end())
  }

/** And no more, though the line stays. */
const sendHalf: Answer = (response, file) => {
  response.writeHead(200, { 'content-length': file.length })
  // Without an end the download stays under way until something aborts it, which gives a test time
  // to act in the middle.
  response.write(file.subarray(0, file.length / 2))
}

const redirect: Answer = (response, _, { url }) =>
  response.writeHead(302, { location: `${url}/elsewhere` }).end('Moved')

// A row holds the answers in the order of the requests, one message for each call that fails, and
// the ranges asked for, with "all" for a start from byte 0. Once the answers are used up, the
// mirror sends what it is asked for. One call may ask twice: where 900 bytes were announced and
// 400 came, the next call asks from byte 400, learns that the file is another, drops the 400 bytes
// and asks for all.
test.each<[mirror: string, answers: Answer[], failures: string[], ranges: string[]]>([
  ['cuts the line', [cutAfter(400)], ['stopped at 400 of 1000 bytes'], ['all', 'bytes=400-']],
  [
    'tells no size and cuts the line',
    [cutAfter(400, {})],
    ['network connection was lost after 400 bytes'],
    ['all', 'bytes=400-'],
  ],
  [
    'knows no ranges',
    [cutAfter(400), headed(200, { 'content-length': 1000 }, (file) => file)],
    ['stopped at'],
    ['all', 'bytes=400-'],
  ],
  ['sends elsewhere', [cutAfter(400), redirect], ['stopped at'], ['all', 'bytes=400-', 'bytes=400-']],
  [
    'is out of order for a while',
    [cutAfter(400), headed(503, {}, () => 'Later')],
    ['stopped at', '→ HTTP 503'],
    ['all', 'bytes=400-', 'bytes=400-'],
  ],
  [
    'is hidden behind the page of a network that wants a sign-in first',
    [cutAfter(400), headed(200, { 'content-type': 'text/html; charset=utf-8' }, () => '<html>')],
    ['stopped at', '→ HTTP 200'],
    ['all', 'bytes=400-', 'bytes=400-'],
  ],
  [
    'has another file by now',
    [cutAfter(400, { 'content-length': 900 })],
    ['stopped at 400 of 900 bytes'],
    ['all', 'bytes=400-', 'all'],
  ],
  [
    'has another file by now, tells no size and cuts the line where the old one ended',
    [cutAfter(400, { 'content-length': 600 }), cutAfter(600, {})],
    ['stopped at 400 of 600 bytes', 'lost after 600 bytes'],
    ['all', 'bytes=400-', 'bytes=600-'],
  ],
  [
    'has a shorter file by now',
    [cutAfter(400), headed(416, { 'content-range': 'bytes */300' }, () => '')],
    ['stopped at'],
    ['all', 'bytes=400-', 'all'],
  ],
  [
    'sends another range than asked for',
    [cutAfter(400), headed(206, { 'content-range': 'bytes 0-999/1000' }, (file) => file)],
    ['stopped at'],
    ['all', 'bytes=400-', 'all'],
  ],
  [
    'sends more than it announced',
    [cutAfter(400), headed(206, { 'content-range': 'bytes 400-999/1000' }, (file) => file)],
    ['stopped at', 'sent more than the 1000 bytes it announced'],
    ['all', 'bytes=400-', 'all'],
  ],
  [
    'cuts the line after the last byte',
    [cutAfter(1000, {}), headed(416, { 'content-range': 'bytes */1000' }, () => '')],
    ['lost after 1000 bytes'],
    ['all', 'bytes=1000-'],
  ],
  [
    'sends an excuse',
    [headed(200, {}, () => 'Sorry')],
    ['Downloaded file is unexpectedly small (5 bytes)'],
    ['all', 'all'],
  ],
])('the file arrives whole from a mirror that %s', async (_, answers, failures, ranges) => {
  const mirror = await startMirror(FILE, ...answers)
  const url = `${mirror.origin}/model.bin`
  for (const failure of failures) {
    await expect(download([url])).rejects.toThrow(failure)
    // Whatever went wrong, the final name must stay free, since a file under that name counts as
    // finished and is not downloaded again.
    expect(existsSync(destPath)).toBe(false)
  }
  await download([url])
  expect(readFileSync(destPath)).toEqual(FILE)
  // The announced size is noted in a file beside the partial one, and has to go with it.
  expect([partialDownloadBytes(destPath), existsSync(`${partialDownloadPath(destPath)}.json`)]).toEqual([
    null,
    false,
  ])
  // In the row with 600 bytes, the second answer tells no size, so the old note of 600 has to be
  // replaced. If it stayed, the 600 bytes held would pass for the whole file and "bytes=600-"
  // would never be asked.
  expect(mirror.ranges()).toEqual(ranges)
  // A compressed answer would have another length than the file.
  expect(mirror.requests.some(({ headers }) => 'accept-encoding' in headers)).toBe(false)
})

test('each mirror goes on where the one before ended, and the last one says what is wrong', async () => {
  const first = await startMirror(FILE, cutAfter(400), cutAfter(400))
  const second = await startMirror(
    FILE,
    headed(404, {}, () => ''),
  )
  const urls = [first, second].map(({ origin }) => `${origin}/model.bin`)
  // Both mirrors failed in this call, and the message names the later failure.
  await expect(download(urls)).rejects.toThrow(`Failed to download model "model": ${urls[1]} → HTTP 404`)
  // Now the second mirror comes first. Its 404 is used up, so it sends the 600 bytes that lack,
  // and the first mirror is not asked again: its other cut stays unused.
  await download(urls.reverse())
  expect(readFileSync(destPath)).toEqual(FILE)
  expect([first.ranges(), second.ranges()]).toEqual([['all'], ['bytes=400-', 'bytes=400-']])
})

test('a partial file that was whole already is too small all the same', async () => {
  // The partial file must lie there before the download starts, so the test makes the folder.
  mkdirSync(join(destPath, '..'))
  writeFileSync(partialDownloadPath(destPath), 'Sorry')
  writeFileSync(`${partialDownloadPath(destPath)}.json`, '{"totalBytes":5}')
  const mirror = await startMirror(FILE)
  // Five bytes held of five announced count as done, so the first address is never asked. The
  // check against the least size then removes them, and the second address starts from byte 0.
  // That is why one request is expected for two addresses.
  const urls = [mirror.origin, mirror.origin]
  await download(urls)
  expect(readFileSync(destPath)).toEqual(FILE)
  expect(mirror.ranges()).toEqual(['all'])
})

// macOS has no such device, so the test is skipped there.
test.skipIf(!existsSync('/dev/full'))(
  'a full disk is told, and leaves nothing that passes for a model',
  async () => {
    mkdirSync(join(destPath, '..'))
    // Writing to the partial path now ends in the device, which refuses each write as a full disk
    // would.
    symlinkSync('/dev/full', partialDownloadPath(destPath))
    const mirror = await startMirror(FILE)
    await expect(download([mirror.origin])).rejects.toThrow('ENOSPC: no space left on device')
    expect(existsSync(destPath)).toBe(false)
  },
)

test('a cancelled download never passes for whole, also where nobody told its size', async () => {
  const control = new AbortController()
  const mirror = await startMirror(
    FILE,
    headed(200, {}, (file) => file),
  )
  // The first report comes before any byte is saved, so the signal falls while the body is still
  // to be read. The error must be the signal's own and not "Failed to download", which would send
  // the loop on to another mirror.
  const cancelled = download([mirror.origin], { signal: control.signal, onProgress: () => control.abort() })
  await expect(cancelled).rejects.toMatchObject({ name: 'AbortError' })
  expect(existsSync(destPath)).toBe(false)
})

test('the title model gets its name only with the right digest', async () => {
  const digest = createHash('sha256').update(FILE).digest('hex')
  const mirror = await startMirror(FILE)
  const fetchTitleModel = () => downloadModelFile(LOCAL_TITLE_MODEL_SPEC, 0.9)

  takeModelsFrom(mirror.origin, FILE.length, '0'.repeat(64))
  const message = `The title model download failed its checksum (got ${digest}).`
  // Given an Error instead of a string, toThrow compares the whole message and not just a part.
  await expect(fetchTitleModel()).rejects.toThrow(new Error(message))
  const path = String(modelFilePath(LOCAL_TITLE_MODEL_SPEC.id))
  // The partial file must go too: its 1000 bytes of 1000 would count as done in the next call, and
  // fail the checksum again without a request.
  expect([existsSync(path), partialDownloadBytes(path)]).toEqual([false, null])

  takeModelsFrom(mirror.origin, FILE.length, digest)
  expect(await fetchTitleModel()).toMatchObject({ downloaded: true, fileBytes: FILE.length })
})

test('all who ask for a model follow one download, until it is removed', async () => {
  const log = vi.spyOn(logger, 'info')
  onTestFinished(() => log.mockRestore())
  const mirror = await startMirror(FILE, sendHalf)
  takeModelsFrom(mirror.origin, FILE.length)
  vi.stubEnv('PELLUCRANE_PRODUCTION', '1')
  onTestFinished(() => void vi.unstubAllEnvs())
  const path = String(modelFilePath('tiny'))

  const heard: DownloadProgress[] = []
  // The catch is attached at once, as the rejection comes during removeModel, before anyone awaits
  // this promise.
  const first = downloadModel('tiny').catch((error) => error)
  await expect.poll(() => partialDownloadBytes(path)).toBe(FILE.length / 2)
  const second = downloadModel('tiny', (progress) => heard.push(progress)).catch((error) => error)
  // Who joins late hears the last report at once. It still says 0 although 500 bytes are here,
  // because the next report waits for more than 2 MiB.
  expect(heard).toEqual([{ modelId: 'tiny', receivedBytes: 0, totalBytes: FILE.length, percent: 0 }])

  await removeModel('tiny', async () => {})
  expect(await first).toMatchObject({ name: 'AbortError' })
  // The very same error object, since both calls wait for the result of one job.
  expect(await second).toBe(await first)
  expect([existsSync(path), partialDownloadBytes(path)]).toEqual([false, null])
  // The second mirror was left alone.
  expect(mirror.ranges()).toEqual(['all'])
  // Two callers, yet one start.
  expect(log.mock.calls).toEqual([
    ['models.download_started', { modelId: 'tiny' }],
    ['models.removed', { modelId: 'tiny' }],
  ])
})

test('a model whose line was lost in the Mac’s sleep goes on by itself a minute later', async () => {
  stopClock()
  // The other mirror is asked before the Mac has a connection again.
  const mirror = await startMirror(FILE, cutAfter(400), (response) => response.socket?.destroy())
  takeModelsFrom(mirror.origin, FILE.length)
  vi.stubEnv('PELLUCRANE_PRODUCTION', '1')
  onTestFinished(() => void vi.unstubAllEnvs())
  // The first mirror's 400 bytes were reported before the second hung up, so the job counts as one
  // that had a line, and a second try is planned.
  await expect(downloadModel('tiny')).rejects.toThrow('socket hang up')
  vi.advanceTimersByTime(60_000)
  const path = String(modelFilePath('tiny'))
  // Nobody holds the promise of the second try, so the test has to look for its file.
  await expect.poll(() => existsSync(path)).toBe(true)
  onTestFinished(() => removeModel('tiny', async () => {}))
  expect(readFileSync(path)).toEqual(FILE)
})

test('a download that begins anew while the model is removed is left alone', async () => {
  const mirror = await startMirror(FILE, sendHalf)
  takeModelsFrom(mirror.origin, FILE.length)
  // The catch asks anew as soon as the first download is aborted, while removeModel may still be
  // at work.
  const arrived = downloadModel('tiny').catch(() => downloadModel('tiny'))
  await expect.poll(() => partialDownloadBytes(String(modelFilePath('tiny')))).toBe(FILE.length / 2)
  await removeModel('tiny', async () => {})
  // The new job has a signal of its own and gets the mirror's next answer, so it must run to its
  // end.
  expect(await arrived).toMatchObject({ downloaded: true })
})
