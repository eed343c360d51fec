/*
 * Sends changes to a test server while another connection holds the index's write lock, to see
 * that they wait rather than fail. `startLibrary` gives a server with one recording and a route
 * that answers only when told to, and `lock` begins the blocking transaction and returns its
 * release. The tests then hold the answers against the title that ends up in the index.
 */
import { once } from 'node:events'
import { connect } from 'node:net'
import { expect, test } from 'vitest'
import { recordingOf, startTestServer } from '../../test/apiServer.ts'
import { slowChange } from '../../test/slowChange.ts'
import { openWorkbenchIndex } from '../database/open.ts'
import { getTitleSuggestion } from '../database/titleSuggestions.ts'
import { withIndex } from '../database/withIndex.ts'
import { WORKBENCH_INDEX_DB_PATH } from '../filesystem/paths.ts'
import type { RestoreResult, SnapshotSummary } from '../shared/snapshots.ts'
import { ROUTES } from './routeTable.ts'

async function startLibrary() {
  const { events, route } = slowChange()
  const server = await startTestServer({ recordings: [recordingOf('memo')], routes: [route, ...ROUTES] })
  const rename = (title: string) => server.send('PUT', '/api/recordings/memo/title', { title })
  return {
    ...server,
    events,
    rename,
    title: () => withIndex((index) => getTitleSuggestion(index, 'memo')?.suggestedTitle),
  }
}

/** Somebody else writes to the index until this is called. */
function lock() {
  const index = openWorkbenchIndex(WORKBENCH_INDEX_DB_PATH)
  // IMMEDIATE takes the write lock now, not at the first write. Closing the connection rolls the
  // empty transaction back and so frees the lock.
  index.exec('BEGIN IMMEDIATE')
  return () => void index.close()
}

test('while another process writes to the index, changes wait in their order, and all else goes on', async () => {
  const { port, rename, title, send } = await startLibrary()
  let release = lock()
  const body = '{"title":"One"}'
  const leaving = connect(port, '127.0.0.1')
  leaving.write(
    `PUT /api/recordings/memo/title HTTP/1.1\r\nHost: localhost\r\nContent-Length: ${body.length}\r\n\r\n${body}`,
  )
  await once(leaving, 'ready')
  // A read doesn't queue, so it is answered while the lock holds, and its round trip gives the
  // change sent before it time to arrive.
  await send('GET', '/api/edition')
  // The client goes while its change still waits. The change has to be made all the same, and as
  // no answer can tell when, the title is polled below.
  leaving.destroy()
  await once(leaving, 'close')
  expect(await send('POST', '/api/new-recording', { sampleRate: 48_000, channels: 1 })).toMatchObject({
    status: 200,
  })
  release()
  await expect.poll(title).toBe('One')

  release = lock()
  const renamed = [rename('Two'), rename('Three')]
  await send('GET', '/api/edition')
  release()
  expect(await Promise.all(renamed)).toMatchObject([{ status: 200 }, { status: 200 }])
  expect(title()).toBe('Three')
})

test('what waited before a restore is done before it, and of two restores one is done', async () => {
  const { rename, title, send } = await startLibrary()
  await rename('Tuesday')
  const { snapshot } = (await send('POST', '/api/snapshots')).body as { snapshot: SnapshotSummary }
  const restore = (id: string) => send('POST', `/api/snapshots/${id}/restore`)
  const release = lock()
  const renamed = rename('Friday')
  await send('GET', '/api/edition')
  const restores = [restore(snapshot.id), restore(snapshot.id)]
  await send('GET', '/api/edition')
  release()
  expect(await renamed).toMatchObject({ status: 200 })
  const [restored, refused] = await Promise.all(restores)
  expect([restored, refused]).toMatchObject([{ status: 200 }, { status: 409 }])
  expect(title()).toBe('Tuesday')
  // `before` names a snapshot of what the restore replaced. That going back to it brings 'Friday'
  // shows that the waiting rename was written before the restore began.
  await restore((restored?.body as RestoreResult | undefined)?.before.id ?? '')
  expect(title()).toBe('Friday')
})

test('nothing waits any more once the server is to end', async () => {
  const { ask, events, changesSettled } = await startLibrary()
  const release = lock()
  // The route answers as soon as it is reached, so the only thing that can hold this change up is
  // the wait for the locked index.
  events.once('arrived', () => events.emit('answer'))
  let answer = 'none'
  const reply = ask('/api/change', { method: 'PUT' }).then(async (reply) => {
    answer = await reply.text()
  })
  await ask('/api/edition')
  // The lock is released only further down, so 'kept' has to arrive within these 4 seconds
  // although the index never got free.
  await changesSettled(4000)
  expect(answer).toBe('kept')
  release()
  await reply
})
