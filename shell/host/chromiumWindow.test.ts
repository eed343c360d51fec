/*
 * Drives a real Chromium window against a small local server and checks loading, links, keys,
 * permissions and closing. Each test gets its own server, profile and browser from `openPage`,
 * which also records every address that `mayNavigate` is asked about. Much of what is checked
 * happens in another process after a call has returned, so those expectations poll.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import { makeTempFolder, removeFolder } from '../../src/filesystem/tempFolder.ts'
import { ChromiumWindow } from './chromiumWindow.ts'

/**
 * Serves the same page at every path. Its title differs from the window's, so a test can tell
 * which of them wins.
 */
async function serve(page: string) {
  const server = createServer((_, response) =>
    response.setHeader('content-type', 'text/html').end(`<!doctype html><title>Its own</title>${page}`),
  )
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  onTestFinished(() => void server.close())
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

async function openPage(page = '', flags: string[] = []) {
  const origin = await serve(page)
  const profile = makeTempFolder('pellucrane-window-')
  const links: string[] = []
  const window = new ChromiumWindow(
    {
      title: 'Pellucrane',
      width: 1280,
      height: 840,
      minWidth: 800,
      minHeight: 560,
      backgroundColor: '#1c1c1e',
      mayNavigate: (url) => {
        links.push(url)
        return url.startsWith('http://localhost:')
      },
    },
    [`--user-data-dir=${profile}`, ...flags],
  )
  // The browser has to end first, since it writes to its profile while it runs.
  onTestFinished(async () => {
    await window.end()
    removeFolder(profile)
  })
  return { window, origin, links }
}

test('it has the told size and title, and says when the page cannot be loaded', async () => {
  const { window, origin } = await openPage()
  const loads: unknown[] = []
  // Tells a first load, `navigate`, from a later `reload`, so the listener is seen to work for
  // both.
  window.onLoaded(async () =>
    loads.push(await window.run('performance.getEntriesByType("navigation")[0].type')),
  )
  await expect(window.load('http://127.0.0.1:9/')).rejects.toThrow('ERR_')
  await window.load(`${origin}/`)
  expect(await window.run('[document.title, innerWidth, innerHeight]')).toEqual(['Pellucrane', 1280, 840])
  // The reload may take the page away before the script is answered, hence the ignored rejection.
  // The polls further down that catch do so for the same reason.
  await window.run('location.reload()').catch(() => {})
  await expect.poll(() => loads).toContain('reload')
  await expect(window.run('nothing.there')).rejects.toThrow('ReferenceError')
})

test('links lead where they may, and new windows nowhere', async () => {
  const { window, origin, links } = await openPage(`
    <a id="mail" href="mailto:help@example.com">Mail</a>
    <a id="new" href="https://example.com/" target="_blank">New window</a>
    <a id="own" href="/own">Own</a>`)
  await window.load(`${origin}/`)
  const click = (id: string) => window.run(`document.getElementById('${id}').click()`)
  await click('mail')
  await click('new')
  await expect.poll(() => links).toEqual(['mailto:help@example.com', 'https://example.com/'])
  // Neither link was allowed, so the page is still where it was.
  expect(await window.run('location.pathname')).toBe('/')
  await click('own')
  await expect.poll(() => window.run('location.pathname').catch(() => null)).toBe('/own')
  await window.run(`void location.assign('${origin.replace('127.0.0.1', 'localhost')}/there')`)
  await expect.poll(() => window.run('location.hostname').catch(() => null)).toBe('localhost')
  // Only the move to localhost was added. `/own` stays within the origin, so nobody was asked.
  expect(links).toHaveLength(3)
})

test('a key is told, and the page gets it unless it is withheld', async () => {
  const { window, origin } = await openPage(`
    <script>
      seen = []
      addEventListener('keydown', ({ key }) => seen.push(key), true)
    </script>`)
  const told: string[] = []
  const plain = { command: true, control: false, option: false }
  // Keys go into the page's script when the window has opened, so they are registered before
  // anything waits for it.
  window.onKey({ ...plain, key: 'h', shift: false, withheld: true }, () => told.push('help'))
  window.onKey({ ...plain, key: 's', shift: true, withheld: false }, () => told.push('start over'))
  await window.load(`${origin}/`)
  // Letters are compared without case, modifiers exactly. The first press is withheld and told as
  // help. The second has a shift too many and reaches only the page. The third is both told and
  // seen, and the fourth lacks its shift, so only the page sees it.
  await window.run(`for (const key of [
    { key: 'h', metaKey: true },
    { key: 'H', metaKey: true, shiftKey: true },
    { key: 'S', metaKey: true, shiftKey: true },
    { key: 's', metaKey: true },
  ]) document.body.dispatchEvent(new KeyboardEvent('keydown', { ...key, bubbles: true }))`)
  await expect.poll(() => told).toEqual(['help', 'start over'])
  expect(await window.run('seen')).toEqual(['H', 'S', 's'])
})

test('the page may listen and copy, and nothing else', async () => {
  // The fake device makes sound available on a machine without a microphone.
  const { window, origin } = await openPage('', ['--use-fake-device-for-media-stream'])
  await window.load(`${origin}/`)
  const ask = (name: string) =>
    window.run(`navigator.permissions.query({ name: '${name}' }).then(({ state }) => state)`)
  expect(await ask('microphone')).toBe('granted')
  expect(await ask('geolocation')).toBe('denied')
  expect(
    await window.run(`navigator.mediaDevices.getUserMedia({ audio: true }).then((sound) => sound.active)`),
  ).toBe(true)
})

test('a page with unsaved work keeps the window open until its browser is gone', async () => {
  const { window, origin } = await openPage(`<script>
    addEventListener('beforeunload', (event) => event.preventDefault())
  </script>`)
  const closed = vi.fn()
  window.onClosed(closed)
  await window.load(`${origin}/`)
  // A script run this way counts as a user's gesture. Chromium lets a page object to closing only
  // after it has had one.
  await window.run('void 0')
  window.close()
  // That nothing closes can only be seen by waiting a while.
  await new Promise((resolve) => setTimeout(resolve, 1500))
  expect(window.isGone).toBe(false)
  await window.end()
  expect(window.isGone).toBe(true)
  // The page's end and the process's end are both noticed, but listeners hear of it once.
  expect(closed).toHaveBeenCalledOnce()
  await expect(window.run('1')).rejects.toThrow('closed')
})
