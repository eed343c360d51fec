/*
 * Starts real servers and checks what they answer over HTTP, and what a start does to the library
 * on disk. Routes given to a test server take the place of the usual table, so tests that also
 * need the system routes spread them in beside their trial ones. The library tests prepare the
 * database file first, then start the server, then look at what became of it. Where a start goes
 * on working after it has begun to listen, the test polls for the result.
 */
import { readFileSync, statSync } from 'node:fs'
import { setTimeout } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { openServerIndex, startTestServer } from '../../test/apiServer.ts'
import { createOldIndex } from '../../test/oldIndex.ts'
import { sendRaw } from '../../test/randomRequests.ts'
import { openWorkbenchIndex } from '../database/open.ts'
import { setUserVersion } from '../database/runMigrations.ts'
import { getTranscript, isUserWrittenTranscript } from '../database/transcripts.ts'
import { releaseUserWrittenTranscript, updateUserTranscript } from '../database/userTranscripts.ts'
import { logger } from '../diagnostics/logger.ts'
import { WORKBENCH_INDEX_DB_PATH } from '../filesystem/paths.ts'
import { readLibraryHorizon } from '../processing/libraryHorizon.ts'
import { markFirstUseComplete } from '../profile/firstUse.ts'
import { readProfileStamp } from '../profile/stamp.ts'
import { answerFailures } from './answerFailures.ts'
import { sendJson } from './replies.ts'
import type { Route } from './route.ts'
import { systemRoutes } from './routes/system.ts'
import { startApiServer } from './server.ts'

const trial = (name: string, handle: Route['handle'], method: Route['method'] = 'GET'): Route => ({
  method,
  path: `/api/trial/${name}`,
  handle,
})
const EDITION = '{"edition":"music","appName":"Pellucrane"}'
/**
 * Throws at once and not through a promise, so a route that uses it fails before it has answered
 * anything.
 */
const fail = () => {
  throw new Error('The disk is full')
}

// A known method without a route is a 404, while PROPFIND is refused as a method with 405. In
// folder%2Fsong the slash is decoded only after the path was matched, so it stays within the id.
// %E0%A4%A is an escape cut short, which can't be decoded.
test.each([
  ['GET', '/api/edition', 200, EDITION],
  ['GET', '/api/health', 200, '{"ok":false,"syncedStore":false,"recordCount":0,"notes":[]}'],
  ['HEAD', '/api/edition', 200, ''],
  ['OPTIONS', '/api/edition', 204, ''],
  ['POST', '/api/edition', 404, 'Not Found'],
  ['POST', '/api/library/request-access', 200, '{"attempted":false,"readable":false}'],
  ['PUT', '/', 404, 'Not Found'],
  ['GET', '/api', 404, 'Not Found'],
  ['GET', '/apiary', 404, 'Not Found'],
  ['PROPFIND', '/api/edition', 405, 'Method Not Allowed'],
  ['GET', '/api/trial/failing', 500, 'The disk is full'],
  ['GET', '/api/by-id/folder%2Fsong', 200, '{"id":"folder/song"}'],
  ['GET', '/api/by-id/%E0%A4%A', 500, 'URI malformed'],
])('%s %s: %i', async (method, path, status, text) => {
  // Sends its params back, to show what the id became after decoding.
  const byId: Route = {
    method: 'GET',
    path: '/api/by-id/:id',
    handle: ({ response, params }) => sendJson(response, 200, params),
  }
  const { ask } = await startTestServer({
    recordings: [],
    routes: [...systemRoutes, trial('failing', fail), byId],
  })
  const reply = await ask(path, { method })
  expect([reply.status, await reply.text()]).toEqual([status, text])
  expect(reply.headers.get('access-control-allow-origin')).toBeNull()
})

test('a path that begins like another server is one of this one', async () => {
  const { port } = await startTestServer({ recordings: [] })
  // Read as a URL, //api/edition would name a host "api" with the path /edition, and a backslash
  // counts as a slash there. The request is sent raw, because a client that parses URLs would
  // change such a path first.
  for (const start of ['//', '/\\']) {
    // The two empty strings at the end give the blank line that closes the head of the request.
    const head = [`GET ${start}api/edition HTTP/1.1`, 'Host: localhost', 'Connection: close', '', '']
    const { text } = await sendRaw(port, head.join('\r\n'), 5000)
    expect(text, start).toBe(EDITION)
  }
})

// Neither a bare ::1 nor port 99999 can stand in a URL, so building one from the Host header would
// throw for them.
test.each(['::1', '[::1]', 'localhost:99999'])('a request to %s is answered like any other', async (host) => {
  const { port } = await startTestServer({ recordings: [] })
  const head = ['GET /api/edition HTTP/1.1', `Host: ${host}`, 'Connection: close', '', '']
  expect(await sendRaw(port, head.join('\r\n'), 5000)).toEqual({ status: 200, text: EDITION })
})

test('HEAD gets the headers of GET', async () => {
  const { ask } = await startTestServer({ recordings: [] })
  const [get, head] = await Promise.all(
    ['GET', 'HEAD'].map(async (method) => {
      const { headers } = await ask('/api/edition', { method })
      // The date can differ by a second between two answers, and the other two belong to the
      // connection, so they are left out of the comparison.
      return [...headers].filter(([name]) => !/^(date|connection|keep-alive)$/.test(name))
    }),
  )
  expect(head).toEqual(get)
  // Without this, the test would also pass if both answers lacked the header.
  expect(head).toContainEqual(['cache-control', 'no-store'])
})

// The path /% can't be decoded, yet it gets the same 403: the Origin is judged before the path is
// read.
test('other pages get nothing, whatever they ask', async () => {
  const { ask } = await startTestServer({ recordings: [] })
  for (const method of ['GET', 'OPTIONS', 'DELETE']) {
    for (const path of ['/', '/api/edition', '/%']) {
      const reply = await ask(path, { method, headers: { Origin: 'https://evil.example' } })
      expect([reply.status, await reply.text()]).toEqual([403, 'Forbidden'])
    }
  }
})

test('an answer that breaks off is seen to, and the server goes on', async () => {
  const { ask } = await startTestServer({
    recordings: [],
    routes: [
      ...systemRoutes,
      trial(
        'half',
        answerFailures(400, async ({ response }) => {
          // Once the status and headers are out, the failure can no longer become a 400. The
          // client must notice it by the connection breaking off, which is why reading the text
          // rejects.
          response.writeHead(200)
          response.write('half')
          await setTimeout(10)
          fail()
        }),
      ),
      trial('twice', ({ response }) => {
        // The first answer is complete when the second one is tried. The client gets 1, and the
        // last request shows that the server still runs.
        sendJson(response, 200, 1)
        sendJson(response, 200, 2)
      }),
    ],
  })
  const logged = vi.spyOn(logger, 'error')
  await expect(ask('/api/trial/half').then((reply) => reply.text())).rejects.toThrow()
  expect(logged.mock.lastCall?.[1]).toMatchObject({ message: 'The disk is full' })
  expect(await (await ask('/api/trial/twice')).json()).toBe(1)
  expect((await ask('/api/edition')).status).toBe(200)
})

// The last row has a code without plain words of its own, so its message comes through unchanged.
test.each([
  ['ENOSPC: no space left on device, write', 'ENOSPC', 'The disk is full.'],
  ['database or disk is full', 'SQLITE_FULL', 'The disk is full.'],
  ['attempt to write a readonly database', 'SQLITE_READONLY', 'The disk can’t be written to.'],
  ['disk I/O error', 'SQLITE_IOERR_READ', 'disk I/O error'],
])(
  '“%s” is told in plain words where they are known, since the window shows them',
  async (message, code, told) => {
    // The code is put on the error itself, which is where Node's file errors and SQLite's carry
    // it.
    const full = () => {
      throw Object.assign(new Error(message), { code })
    }
    const { ask } = await startTestServer({
      recordings: [],
      routes: [trial('full', answerFailures(500, full))],
    })
    expect(await (await ask('/api/trial/full')).json()).toEqual({ error: told })
  },
)

test('a port that is taken is refused', async () => {
  const { port } = await startTestServer({ recordings: [] })
  await expect(startApiServer(port)).rejects.toThrow('EADDRINUSE')
})

test('a library of a newer version is told of, and neither read nor changed', async () => {
  // Makes a proper index first and only then raises its version to 99. It is closed before the
  // bytes are read, so that the comparison at the end has the finished file.
  const index = openWorkbenchIndex(WORKBENCH_INDEX_DB_PATH)
  setUserVersion(index, 99)
  index.close()
  const before = readFileSync(WORKBENCH_INDEX_DB_PATH)
  const { startup, send, ask } = await startTestServer({
    recordings: [],
    routes: [...systemRoutes, trial('open', ({ server }) => server.withIndex(() => undefined))],
  })
  expect(startup).toMatchObject({ kind: 'newer-profile', profileSchemaVersion: 99 })
  expect((await send('GET', '/api/startup')).body).toMatchObject({ ...startup, firstUseComplete: false })
  // The server does start and tells its verdict, but withIndex throws before the work it was given
  // can run.
  const reply = await ask('/api/trial/open')
  expect([reply.status, await reply.text()]).toEqual([
    500,
    expect.stringMatching(/^This library was made by a newer Pellucrane/),
  ])
  expect(readProfileStamp()).toBeNull()
  expect(before.equals(readFileSync(WORKBENCH_INDEX_DB_PATH))).toBe(true)
})

test('a library whose upgrade failed is left alone, however often the window asks for it', async () => {
  const index = createOldIndex(WORKBENCH_INDEX_DB_PATH, 20)
  // With a view where the upgrade expects a table, the upgrade from version 20 fails midway.
  index.exec('DROP TABLE title_suggestions; CREATE VIEW title_suggestions AS SELECT 1 AS title')
  index.exec("INSERT INTO import_errors (occurred_at, context, message) VALUES ('', '', '')")
  index.close()
  const { ask, startup } = await startTestServer()
  expect(startup.kind).toBe('migration-failed')
  // Each upgrade begins with a copy of the library. A new copy would be another file with another
  // inode, so the same number means that no second upgrade was begun.
  const upgradesBegun = () => statSync(`${WORKBENCH_INDEX_DB_PATH}.bak`).ino
  const before = upgradesBegun()
  for (const path of ['/api/recordings', '/api/groups', '/api/recording-effects']) {
    expect((await ask(path)).ok).toBe(false)
  }
  expect(upgradesBegun()).toBe(before)
})

test('a take that was open when the server closed is in the library after the next start', async () => {
  const begin = trial('begin', ({ server: { takes }, response }) => {
    // Begins a take of memo-1 and gives it sound, but never finishes it, so that closing the
    // server finds it still open.
    const { sourceId } = takes.begin({
      parentSourceId: 'memo-1',
      inputName: null,
      title: null,
      sampleRate: 48_000,
      channels: 1,
    })
    takes.append(sourceId, 0, new Uint8Array(96_000))
    sendJson(response, 200, sourceId)
  })
  const list = trial('takes', async ({ server, response }) => {
    const { records } = await server.library.list()
    const titles = server.withIndex((index) =>
      index.prepare('SELECT suggested_title FROM title_suggestions').pluck().all(),
    )
    sendJson(response, 200, [records.map(({ sourceId }) => sourceId), titles])
  })
  const first = await startTestServer({ routes: [begin] })
  const { body: take } = await first.send('GET', '/api/trial/begin')
  await first.close()

  // The second server recovers the take after it has begun to listen and doesn't wait for that, so
  // the first answers may come without it.
  const second = await startTestServer({ routes: [list] })
  await expect
    .poll(async () => (await second.send('GET', '/api/trial/takes')).body)
    .toEqual([[take], [expect.stringMatching(/Take 2$/)]])
})

test("words that a crash left open to the next machine are the user's own again after a start", async () => {
  const index = openServerIndex()
  updateUserTranscript(index, 'memo-1', [{ t: 0, text: 'Mine' }])
  // Leaves the words in the state the crash would have: written by the user, but no longer marked
  // as theirs.
  releaseUserWrittenTranscript(index, 'memo-1')
  await startTestServer()
  await expect.poll(() => isUserWrittenTranscript(getTranscript(index, 'memo-1'))).toBe(true)
})

test('a library that was set up before gets its horizon, a new one when setup ends', async () => {
  await startTestServer()
  // Before setup is complete a start sets no horizon. Marking it complete isn't enough by itself
  // either: the next start writes it, while preparing its work.
  expect(readLibraryHorizon()).toBeNull()
  markFirstUseComplete()
  await startTestServer()
  // A precision of -5 allows a difference of less than 50,000 ms, so the horizon must be from
  // within the last minute or so.
  expect(readLibraryHorizon()).toBeCloseTo(Date.now(), -5)
})
