/*
 * Takes published help words through their life: fetched, cached on disk, preferred over the
 * shipped ones, refused and taken back. The first test publishes to a test control plane, while
 * the others use a mirror that serves a given body and records the requests. Stubbed environment
 * variables pick the server and decide whether the app counts as packaged. The order of steps
 * within a test matters, because each refresh starts from the cache the one before it left.
 */
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { startTestControlPlane, TEST_KEYS } from '../../test/controlPlane.ts'
import { startMirror } from '../../test/mirror.ts'
import { appVersion } from '../app/buildInfo.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { removeFolder } from '../filesystem/tempFolder.ts'
import type { HelpWords } from '../shared/helpWords.ts'
import { readHelpWords } from './bundledHelp.ts'
import { helpInForce, refreshRemoteHelp, startRemoteHelpWatch } from './publishedHelp.ts'

const FOLDER = join(WORKBENCH_HOME, 'help-remote')

beforeEach(() => {
  vi.stubEnv('PELLUCRANE_PACKAGED', '1')
  // Vitest runs a returned function after each test, so neither the stubs nor the cached words
  // reach the next one.
  return () => {
    vi.unstubAllEnvs()
    removeFolder(FOLDER)
  }
})

/** The shipped words with another title. */
function retitled(title: string): HelpWords {
  const { pages, sections } = readHelpWords()
  const [id = '', page] = Object.entries(pages)[0] ?? []
  // The page ids stay as shipped, which lets these words pass the check against the shipped ones.
  // The title comes last so that it wins over the page's own.
  return { pages: { ...pages, [id]: { intro: '', ...page, title } }, sections }
}

test('published words take the place of the shipped ones until they are taken back', async () => {
  const { origin, send } = await startTestControlPlane()
  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  const headers = { authorization: `Bearer ${TEST_KEYS.CONTROL_PLANE_HELP_KEY}` }
  const app = appVersion()
  const publish = (words: HelpWords) =>
    send('PUT', '/v1/content/help', { headers, body: { app, schema: 1, base: `${app}+abc1234`, words } })

  expect(await refreshRemoteHelp()).toBe('none')
  const words = retitled('Put right')
  await publish(words)
  expect(await refreshRemoteHelp()).toBe('updated')
  // The cache now holds the etag of the first answer; sending it back brings a 304, and the file
  // is left alone.
  expect(await refreshRemoteHelp()).toBe('unchanged')
  expect(helpInForce()).toEqual({ source: 'remote', n: 1, words })
  expect(readdirSync(FOLDER)).toEqual([`${app}.json`])

  // Its screens are another version's.
  await publish({ ...words, pages: {} })
  expect(await refreshRemoteHelp()).toBe('rejected')
  vi.stubEnv('PELLUCRANE_API_BASE', 'http://127.0.0.1:9')
  expect(await refreshRemoteHelp()).toBe('failed')
  // Neither the rejected answer nor the failed request touched the cache, so publish 1 still
  // holds.
  expect(helpInForce()).toMatchObject({ n: 1 })
  vi.stubEnv('PELLUCRANE_PACKAGED', '0')
  // Outside a packaged app the cached file is passed over but not deleted.
  expect(helpInForce()).toEqual({ source: 'bundled' })
  vi.stubEnv('PELLUCRANE_PACKAGED', '1')

  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  await send('POST', '/v1/content/help/clear', { headers, body: { app } })
  // Once cleared, the server answers 204, and the refresh deletes the cached file but leaves its
  // folder.
  expect(await refreshRemoteHelp()).toBe('none')
  expect([helpInForce(), readdirSync(FOLDER)]).toEqual([{ source: 'bundled' }, []])
})

// The checks run in the order JSON, schema, words, number. The row with 3.5 gets as far as 'no
// publish number' only because its words are the shipped ones.
test.each([
  ['no JSON', '<html>', 'not JSON'],
  ['no fields', '[]', 'another schema'],
  ['words of a later form', JSON.stringify({ schema: 2, n: 1, words: readHelpWords() }), 'another schema'],
  ['no whole number', JSON.stringify({ schema: 1, n: 3.5, words: readHelpWords() }), 'no publish number'],
])('an answer with %s is never shown', async (_what, text, reason) => {
  const { origin, requests } = await startMirror(Buffer.from(text))
  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  // The logger writes to stdout, so the reason for a refusal can be read from there.
  const log = vi.spyOn(process.stdout, 'write')
  onTestFinished(() => log.mockRestore())
  expect(await refreshRemoteHelp()).toBe('rejected')
  expect(log.mock.calls.join()).toContain(`"reason":"${reason}"`)
  expect(helpInForce()).toEqual({ source: 'bundled' })
  expect(requests.map(({ url }) => url)).toEqual([`/v1/content/help?app=${appVersion()}&schema=1`])
})

test('kept words that were damaged are asked for anew', async () => {
  const answer = JSON.stringify({ schema: 1, n: 4, words: readHelpWords() })
  const { origin, requests } = await startMirror(Buffer.from(answer), (response, file) =>
    response.setHeader('etag', '"four"').end(file),
  )
  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  await refreshRemoteHelp()
  await refreshRemoteHelp()
  // This is valid JSON with a whole number and an etag, so only the check of its words can turn it
  // down.
  writeFileSync(join(FOLDER, `${appVersion()}.json`), '{"n":4,"etag":"\\"four\\"","words":{}}')
  expect(helpInForce()).toEqual({ source: 'bundled' })
  await refreshRemoteHelp()
  // The first request has no cache to draw on and the second sends the stored etag. The third
  // sends none, because a damaged cache is dropped along with its etag; a 304 would otherwise
  // leave the app without the published words.
  expect(requests.map(({ headers }) => headers['if-none-match'])).toEqual([undefined, '"four"', undefined])
})

test('the words are asked for at the start, without any counts, unless the app runs from its sources', async () => {
  const { origin, requests } = await startMirror(Buffer.from('{}'))
  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  vi.stubEnv('PELLUCRANE_HELP_REMOTE_OFFLINE', '1')
  // The second pair of brackets stops the watch at once. Of the three starts in this test, only
  // the last, packaged and not offline, may send a request.
  startRemoteHelpWatch()()
  vi.stubEnv('PELLUCRANE_HELP_REMOTE_OFFLINE', '')
  vi.stubEnv('PELLUCRANE_PACKAGED', '0')
  startRemoteHelpWatch()()
  vi.stubEnv('PELLUCRANE_PACKAGED', '1')
  startRemoteHelpWatch()()
  // The watch doesn't wait for its request, so the count has to be polled.
  await expect.poll(() => requests.length).toBe(1)
  expect([
    requests[0]?.method,
    Object.keys(requests[0]?.headers ?? {}).filter((name) => /^x-/.test(name)),
  ]).toEqual(['GET', []])
})
