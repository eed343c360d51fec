/*
 * Checks who can reach the developer routes and what publishing edited help does. Access is tried
 * for a user's Mac, a tester's Mac and a build from the checkout, which differ by the packaged
 * flag and a marker file. The publishing tests then run against a test control plane or a mirror
 * with a fixed answer, starting from a tester's Mac in edit mode with a key saved.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'

// The mark of a tester's Mac lies in the user's own home folder, whose place is fixed when the gates are loaded.
vi.hoisted(() => {
  // Hoisted code runs before the imports below are evaluated. As a plain statement it would come
  // too late, and the marker would be written to the real home folder.
  process.env.HOME = process.env.PELLUCRANE_HOME
})

import { startTestServer } from '../../../test/apiServer.ts'
import { startTestControlPlane, TEST_KEYS } from '../../../test/controlPlane.ts'
import { startMirror } from '../../../test/mirror.ts'
import { appVersion } from '../../app/buildInfo.ts'
import { TESTER_MARKER_PATH } from '../../app/gates.ts'
import { HELP_EDITS_DIR, HELP_EDITS_PATH } from '../../dev/helpEdits.ts'
import { buildBase } from '../../dev/wordCopies.ts'
import { replaceJsonFile } from '../../filesystem/jsonFile.ts'
import { WORKBENCH_HOME } from '../../filesystem/paths.ts'
import { sourceWordsPath } from '../../filesystem/wordFiles.ts'
import { readHelpWords } from '../../help/bundledHelp.ts'
import { ROUTES } from '../routeTable.ts'

// Tests start as a packaged app with remote help offline. The returned function is run by vitest
// after each test, which also undoes stubs that a test adds.
beforeEach(() => {
  vi.stubEnv('PELLUCRANE_PACKAGED', '1')
  vi.stubEnv('PELLUCRANE_HELP_REMOTE_OFFLINE', '1')
  return () => vi.unstubAllEnvs()
})

const startServer = () => startTestServer({ recordings: [] })
/**
 * The presence of the file is what counts, so it is empty. Call this before starting the server,
 * as the tests here do.
 */
const markMac = () => {
  mkdirSync(WORKBENCH_HOME, { recursive: true })
  writeFileSync(TESTER_MARKER_PATH, '')
}

const MODE = '/api/dev/help-mode'
const NOT_FOUND = { status: 404, body: { error: 'Not found' } }
/**
 * Taken from the real route table, so a developer route added later is covered without changing
 * the tests.
 */
const devRoutes = ROUTES.filter(({ path }) => path.startsWith('/api/dev/'))

/** Which of the routes for testers are there, each asked with a body that nobody could read. */
async function openRoutes({ ask }: Awaited<ReturnType<typeof startServer>>) {
  const open: string[] = []
  for (const { method, path } of devRoutes) {
    // The broken JSON tells whether the gate comes first: a shut route answers 404 without minding
    // the body, an open one gets as far as failing on it, and nothing is changed.
    const reply = await ask(path, { method, ...(method === 'POST' && { body: '{' }) })
    // The whole text is compared, because an open route may also answer 404, with a message of its
    // own.
    const shut = reply.status === 404 && (await reply.text()) === '{"error":"Not found"}'
    if (!shut) open.push(`${method} ${path}`)
  }
  return open
}

test("on a user's Mac none of it is there, whatever lies in the home folder", async () => {
  const server = await startServer()
  mkdirSync(HELP_EDITS_DIR, { recursive: true })
  // The switch is on but the marker is missing, so the leftover file alone must open nothing.
  writeFileSync(join(HELP_EDITS_DIR, 'edit-mode-on'), '')
  // Keeps the next check from passing merely because the filter found no routes.
  expect(devRoutes.length).toBeGreaterThan(9)
  expect(await openRoutes(server)).toEqual([`GET ${MODE}`])
  expect(await server.send('GET', MODE)).toEqual({ status: 200, body: { offered: false } })
  expect(existsSync(HELP_EDITS_PATH)).toBe(false)
})

test("on a tester's Mac the edit mode opens help, and lasts", async () => {
  markMac()
  const server = await startServer()
  const { send } = server
  // With edit mode still off, just the switch itself is reachable; the help routes stay shut.
  expect(await openRoutes(server)).toEqual([`GET ${MODE}`, `POST ${MODE}`])
  expect((await send('GET', MODE)).body).toEqual({ offered: true, on: false, editsPath: HELP_EDITS_PATH })
  expect((await send('POST', MODE, { on: true })).body).toEqual({ on: true })
  expect((await send('GET', MODE)).body).toMatchObject({ on: true })
  expect(await send('GET', '/api/dev/help-text')).toEqual({ status: 200, body: readHelpWords() })
  // Only true turns the mode on. Any other value, here a string, turns it off, and the help text
  // is gone again at once.
  expect((await send('POST', MODE, { on: 'yes' })).body).toEqual({ on: false })
  expect(await send('GET', '/api/dev/help-text')).toEqual(NOT_FOUND)
})

test('whoever builds the app edits the help of the checkout, without a switch', async () => {
  vi.stubEnv('PELLUCRANE_PACKAGED', '0')
  // The server gets a copy to write to, so that saving can't touch the help file of the checkout.
  const helpWordsPath = join(WORKBENCH_HOME, 'trial', 'help.json')
  replaceJsonFile(helpWordsPath, readHelpWords())
  const checkout = readFileSync(sourceWordsPath('help'))
  const { send } = await startTestServer({ recordings: [], helpWordsPath })
  expect((await send('GET', MODE)).body).toEqual({ offered: false })
  expect(await send('POST', MODE, { on: true })).toEqual(NOT_FOUND)

  const refusal = (error: string) => ({ status: 400, body: { error } })
  const save = (body: object) => send('POST', '/api/dev/help-text', body)
  expect(await save({ address: 'pages/notebook/title' })).toEqual(refusal('address and text must be strings'))
  // The address leads to a whole page, not to a text. The empty text is allowed, so it is the
  // address that gets refused.
  expect(await save({ address: 'pages/notebook', text: '' })).toEqual(
    refusal('No help text at pages/notebook'),
  )
  expect((await save({ address: 'pages/notebook/title', text: 'New' })).body).toEqual({ ok: true })
  const savePage = (body: object) => send('POST', '/api/dev/help-page', body)
  expect(await savePage({ page: {} })).toEqual(refusal('pageId must be a string'))
  expect(await savePage({ pageId: 'setup' })).toEqual(refusal('A page needs a title and an intro'))
  // An intro may be empty, as long as it is there.
  const page = { title: 'Set up', intro: '', sections: [] }
  expect((await savePage({ pageId: 'setup', page })).body).toEqual({ ok: true })
  expect((await send('GET', '/api/dev/help-text')).body).toMatchObject({
    pages: { notebook: { title: 'New' }, setup: { title: 'Set up' } },
  })
  // Compared byte by byte with what was read at the start, to prove that the saves went to the
  // copy.
  expect(readFileSync(sourceWordsPath('help')).equals(checkout)).toBe(true)
})

const PUBLISH = '/api/dev/help-publish'
const KEY = TEST_KEYS.CONTROL_PLANE_HELP_KEY
const version = appVersion()

/** A tester's Mac in edit mode, with this key. */
async function startPublisher(origin: string, key = KEY) {
  // Must be set before help is asked for, so that requests go to the test's server. The key is
  // saved last because its route is open only in edit mode.
  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  markMac()
  const { send } = await startServer()
  await send('POST', MODE, { on: true })
  if (key) await send('POST', `${PUBLISH}/key`, { key })
  return send
}

test('edited help is published for this version alone, rolled back, and taken back', async () => {
  // Watches the log from the start, so that the check for the key at the end covers the whole run.
  const log = vi.spyOn(process.stdout, 'write')
  const { origin, send: askControlPlane } = await startTestControlPlane()
  const send = await startPublisher(origin, '')
  const state = async () => (await send('GET', PUBLISH)).body
  const inForce = async () => (await send('GET', '/api/help-words')).body
  const answers: unknown[] = []
  // Keeps each answer as well, so that the same check can search them too.
  const change = async (path = '', body: object = {}) => {
    answers.push((await send('POST', `${PUBLISH}${path}`, body)).body)
    return answers.at(-1)
  }
  const none = { version, keySet: false, changed: 0, live: null, liveError: null }
  expect(await state()).toEqual(none)
  // The space and line break, as pasting may add them, are stripped before the key is used.
  expect(await change('/key', { key: ` ${KEY}\n` })).toEqual({ keySet: true })
  expect(await state()).toEqual({ ...none, keySet: true, live: { current: null, history: [] } })

  const edit = (text: string) => send('POST', '/api/dev/help-text', { address: 'pages/notebook/title', text })
  await edit('First')
  // Saving an edit changes nothing for readers of the help; it takes effect only once published.
  expect(await inForce()).toEqual({ source: 'bundled' })
  expect(await change('', { version })).toMatchObject({ published: { n: 1, base: buildBase() } })
  expect(await inForce()).toMatchObject({ source: 'remote', n: 1, words: readHelpWords(HELP_EDITS_PATH) })
  await edit('Second')
  await change('', { version })
  // The same text was edited twice, so changed is 1, while each publication adds an entry to the
  // history.
  expect(await state()).toMatchObject({ changed: 1, live: { current: 2, history: [{ n: 1 }, { n: 2 }] } })
  const publishedFor = (app: string) => askControlPlane('GET', `/v1/content/help?schema=1&app=${app}`)
  expect((await publishedFor(version)).body.words.pages.notebook.title).toBe('Second')
  // Another app version gets an empty 204, not the words meant for this one.
  expect((await publishedFor('99.0.0')).status).toBe(204)

  // Goes back from 2 to 1, so the text is "First" again.
  expect(await change('/rollback')).toMatchObject({ index: { current: 1 } })
  expect(await inForce()).toMatchObject({ n: 1, words: { pages: { notebook: { title: 'First' } } } })
  expect(await change('/clear')).toMatchObject({ index: { current: null } })
  expect(await inForce()).toEqual({ source: 'bundled' })
  // A blank key removes the saved one.
  expect(await change('/key', { key: ' ' })).toEqual({ keySet: false })
  // Taking back what was published leaves the local edit in place, hence changed is still 1.
  expect(await state()).toEqual({ ...none, changed: 1 })

  // Collected before the spy is removed, since restoring it may drop the recorded calls.
  const lines = log.mock.calls.join('\n')
  log.mockRestore()
  for (const event of ['published', 'rolled_back', 'cleared']) expect(lines).toContain(`"help.${event}"`)
  expect(`${lines}${JSON.stringify(answers)}`).not.toContain(KEY)
})

test('a text of 4,000 characters is published, a longer one stays here', async () => {
  const { origin } = await startTestControlPlane()
  const send = await startPublisher(origin)
  // The length is tried on both sides of the limit: 4000 is accepted and 4001 refused, with a
  // message that names the page.
  const publish = async (length: number) => {
    const text = 'a'.repeat(length)
    await send('POST', '/api/dev/help-text', { address: 'pages/notebook/intro', text })
    return send('POST', PUBLISH, { version })
  }
  expect((await publish(4000)).status).toBe(200)
  const error = 'These edits can’t be published: page notebook is not text.'
  expect(await publish(4001)).toEqual({ status: 400, body: { error } })
})

const UNREACHABLE = 'The publishing server can’t be reached. Check the connection and try again.'
const WRONG_KEY = 'The publishing key isn’t right. Paste it again.'

// The columns after the name are the key, the version asked for, the server's status, the expected
// status and the message. The first two rows have no server to reach, yet expect 400 and not 502,
// so they must be refused before anything is sent; the same goes for the key that no header can
// hold. A 500 from the server becomes a 502 with its own words, while a 503 gets a message written
// here.
test.each([
  ['nothing is sent without a key', '', version, null, 400, 'Paste the publishing key first.'],
  ['nor for another version', KEY, '99.0.0', null, 400, `This Mac is on ${version}.`],
  ['without a connection', KEY, version, null, 502, UNREACHABLE],
  ['with a key that no header can hold', 'ключ', version, null, 401, WRONG_KEY],
  ['with a wrong key', 'wrong', version, 401, 401, WRONG_KEY],
  ['with words that the server refuses', KEY, version, 400, 400, 'No.'],
  ['with a server that has trouble', KEY, version, 500, 502, 'No.'],
  [
    'before publishing is switched on',
    KEY,
    version,
    503,
    502,
    'Publishing isn’t switched on at the publishing server yet.',
  ],
])('%s, the tester learns why nothing was published', async (_what, key, asked, answer, status, error) => {
  const server = await startMirror(Buffer.from('{"error":"No."}'), (response, file) =>
    response.writeHead(answer ?? 200).end(file),
  )
  // A null answer stands for no connection, made by an address where no test server listens.
  const send = await startPublisher(answer === null ? 'http://127.0.0.1:9' : server.origin, key)
  expect(await send('POST', PUBLISH, { version: asked })).toEqual({ status, body: { error } })
})

test('an answer that breaks off is no history of what was published', async () => {
  // The JSON stops in the middle of a key. The tester must see an error, not an empty history that
  // would look as if nothing had been published.
  const server = await startMirror(Buffer.from('{"current":1,"his'))
  const send = await startPublisher(server.origin)
  expect((await send('GET', PUBLISH)).body).toMatchObject({ live: null, liveError: UNREACHABLE })
})
