/*
 * Drives a real Chromium against a test server, so that the headers the guard judges by are the
 * browser's own. One page plays both parts: first it stands under another host name, where sound
 * and frame have to fail, then it moves to the app's origin, where the same request for sound has
 * to succeed.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { chromium } from 'playwright'
import { expect, onTestFinished, test } from 'vitest'
import { chromiumPath } from '../../shell/host/chromiumPath.ts'
import { recordingOf, startTestServer } from '../../test/apiServer.ts'
import { runFfmpeg } from '../audio/runFfmpeg.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'

/** An empty page, in a browser that finds it under that name. */
async function openPageOf(host: string) {
  const server = createServer((_, response) => void response.setHeader('Content-Type', 'text/html').end())
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  // The resolver rule leads the made-up name to this machine, so the browser reaches the small
  // server above and yet takes its page for another site's.
  const browser = await chromium.launch({
    executablePath: chromiumPath(),
    args: [`--host-resolver-rules=MAP ${host} 127.0.0.1`],
  })
  onTestFinished(async () => {
    await browser.close()
    server.close()
  })
  const page = await browser.newPage()
  await page.goto(`http://${host}:${(server.address() as AddressInfo).port}/`)
  return page
}

test('a page from elsewhere gets neither frame, sound nor length, and the app’s own page gets them', async () => {
  const folder = makeTempFolder('pellucrane-sound-')
  onTestFinished(() => removeFolder(folder))
  const path = join(folder, 'memo.wav')
  await runFfmpeg(['-f', 'lavfi', '-i', 'sine=duration=3', path])
  const { origin } = await startTestServer({
    recordings: [recordingOf('memo', { resolvedBackupPath: path })],
  })
  const page = await openPageOf('stranger.example')
  // The app's own would begin setup, and fetch the models.
  await page.route('**/*.js', (route) => route.abort())

  /** What a page learns of a recording of which it knows one letter. */
  const listen = () =>
    page.evaluate(`new Promise((resolve) => {
      const sound = new Audio('${origin}/api/recordings/m/audio')
      sound.onloadedmetadata = sound.onerror = () => resolve(sound.duration)
    })`)

  // An audio element that couldn't load has NaN as its duration, which is why `listen` can resolve
  // the same way on error and on success.
  expect(await listen()).toBeNaN()
  await page.setContent(`<iframe src="${origin}/"></iframe>`)
  // Frame 0 is the page itself and frame 1 the iframe. A refusal is plain text, so it has no
  // title.
  expect(await page.frames()[1]?.title()).toBe('')
  // A link may lead here from anywhere.
  await page.evaluate(`void location.assign('${origin}')`)
  await page.waitForURL(`${origin}/`)
  expect(await page.title()).toBe('Pellucrane')
  // The sine made above lasts 3 seconds; the comparison leaves room for rounding in the file's
  // length.
  expect(await listen()).toBeCloseTo(3)
})
