/*
 * Runs the publishing of help words through the HTTP routes: publish, read, roll back, clear and
 * list the history. Each test starts a control plane of its own, so numbers begin at 1 every time.
 */
import { expect, test } from 'vitest'
import { startTestControlPlane, TEST_KEYS } from '../../../test/controlPlane.ts'

const headers = { authorization: `Bearer ${TEST_KEYS.CONTROL_PLANE_HELP_KEY}` }
const wordsOf = (title: string) => ({
  pages: { notebook: { title, intro: 'What you see.' } },
  sections: { rows: { heading: 'Rows', items: { star: { term: 'Star', text: 'Keeps a take.' } } } },
})

async function startPublishing() {
  const { send } = await startTestControlPlane()
  return {
    send,
    // `fields` comes last and so overrides the defaults, which is how the refused cases below
    // spoil one part of a good publish.
    publish: (title: string, fields = {}) => {
      const body = { app: '1.2.0', schema: 1, base: '1.2.0+abc1234', words: wordsOf(title), ...fields }
      return send('PUT', '/v1/content/help', { headers, body })
    },
    change: (change: string) =>
      send('POST', `/v1/content/help/${change}`, { headers, body: { app: '1.2.0' } }),
    // Without a known etag the header is left out altogether.
    read: (known = '', query = 'app=1.2.0&schema=1') =>
      send('GET', `/v1/content/help?${query}`, { headers: known ? { 'If-None-Match': known } : {} }),
  }
}

test('a Mac gets the words published for its version, once', async () => {
  const { publish, read } = await startPublishing()
  expect((await read()).status).toBe(204)
  expect((await publish('Notebook')).body.published).toMatchObject({ n: 1, base: '1.2.0+abc1234' })
  const first = await read()
  expect(first.body).toEqual({ schema: 1, n: 1, words: wordsOf('Notebook') })
  const etag = String(first.headers.get('etag'))
  // The etag of the current words brings 304 and no words again; after the next publish the same
  // etag gets the new ones.
  expect((await read(etag)).status).toBe(304)
  expect((await read('', 'app=1.2.1&schema=1')).status).toBe(204)
  // Another app version or schema is answered like one without any publish: 204.
  expect((await read('', 'app=1.2.0&schema=2')).status).toBe(204)
  await publish('Your notebook')
  expect((await read(etag)).body.n).toBe(2)
})

test('a rollback leads to what was there before, never to words that were taken back', async () => {
  const { send, publish, change, read } = await startPublishing()
  const current = async (name: string) => (await change(name)).body.index.current
  await publish('first')
  await publish('second')
  expect(await current('rollback')).toBe(1)
  await publish('third')
  // The third publish replaced 1, as 2 had been taken back by then. Its rollback therefore leads
  // to 1, though 2 comes right before it in the history.
  expect(await current('rollback')).toBe(1)
  expect((await read()).body.words.pages.notebook.title).toBe('first')
  // Publish 1 replaced nothing, so rolling it back leaves no current one, and the next rollback
  // has nothing to start from: 409.
  expect(await current('rollback')).toBeNull()
  expect((await change('rollback')).status).toBe(409)
  await publish('fourth')
  expect(await current('clear')).toBeNull()
  expect((await read()).status).toBe(204)
  const { body } = await send('GET', '/v1/content/help/history?app=1.2.0', { headers })
  expect(body.current).toBeNull()
  // Rollback and clear change only what is current. The history keeps all four, and numbers go on
  // from its last entry, so none is given twice.
  expect(body.history).toMatchObject([1, 2, 3, 4].map((n) => ({ n, publishedAt: expect.any(String) })))
})

test('two testers who publish at the same moment get two numbers', async () => {
  const { publish } = await startPublishing()
  const published = await Promise.all(['a', 'b', 'c'].map((title) => publish(title)))
  // Which title gets which number is left open; only that no two share one.
  expect(published.map(({ body }) => body.published.n).sort()).toEqual([1, 2, 3])
})

// Each case breaks one rule. The base changes along with `../1` so that the version is what gets
// refused. `__proto__: null` only sets the prototype, so `constructor` is the one page sent.
test.each([
  [{ base: '1.1.0+abc1234' }, "These edits weren't begun on 1.2.0"],
  [{ app: '../1', base: '../1+a' }, 'app must be a version'],
  [{ schema: 2 }, 'schema must be 1'],
  [{ words: { ...wordsOf('x'), scripts: {} } }, 'not help in schema 1'],
  [
    { words: { ...wordsOf('x'), pages: { __proto__: null, constructor: 'x' } } },
    'page constructor is not text',
  ],
])('a publish with %j is refused', async (fields, error) => {
  const { publish, read } = await startPublishing()
  expect(await publish('x', fields)).toMatchObject({ status: 400, body: { error } })
  // A refused publish must leave nothing behind for Macs to read.
  expect((await read()).status).toBe(204)
})
