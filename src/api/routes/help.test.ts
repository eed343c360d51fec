/*
 * These tests post support messages through a local API server to a test control plane, then check
 * the answer the page gets and, for accepted messages, the stored record. startHelp puts the
 * control plane's address in the environment before it starts the server, so each test needs an
 * address first.
 */
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { loadRecords } from '../../../control-plane/src/spaces.ts'
import { startTestServer } from '../../../test/apiServer.ts'
import { startTestControlPlane } from '../../../test/controlPlane.ts'
import { useStandIns } from '../../../test/standIns.ts'
import { readBuildInfo, readPackageVersion } from '../../app/buildInfo.ts'
import { WORKBENCH_HOME } from '../../filesystem/paths.ts'

beforeEach(() => {
  vi.stubEnv('PELLUCRANE_SHARE_KEY_FILE', join(WORKBENCH_HOME, 'share-key'))
  return () => vi.unstubAllEnvs()
})

async function startHelp(address: string) {
  vi.stubEnv('PELLUCRANE_API_BASE', address)
  const { send } = await startTestServer({ recordings: [] })
  return (message: string, replyEmail: string | null = null) =>
    send('POST', '/api/support', { message, replyEmail })
}

const notSent = (reason: string) => ({ status: 200, body: { ok: false, reason } })

test('what a user writes reaches the makers, with the versions it is about', async () => {
  useStandIns()
  const { origin, store } = await startTestControlPlane()
  const write = await startHelp(origin)
  expect(await write(' ')).toEqual({ status: 400, body: { error: 'message is required' } })
  expect(await write(' It hums. ', 'ada@example.org')).toEqual({ status: 200, body: { ok: true } })
  const records = await loadRecords(store, 'support/', (record) => record as object)
  expect(records).toEqual([
    expect.objectContaining({
      message: 'It hums.',
      replyEmail: 'ada@example.org',
      appVersion: readPackageVersion(),
      commit: readBuildInfo().commit,
      macosVersion: '15.6.1',
    }),
  ])
  // One message was accepted above, so the loop sends four more (sent = 1 to 4) and brings the
  // count to five; the sixth is refused. The blank message doesn't count, since it fails the check
  // before anything is sent on.
  for (let sent = 1; sent < 5; sent++) await write('Still there?')
  expect(await write('Hello?')).toEqual(notSent('rate_limited'))
})

test('the page is told what kept a message here', async () => {
  const withoutStore = await startTestControlPlane({ env: { SYNC_SPACES_BUCKET: '' } })
  expect(await (await startHelp(withoutStore.origin))('Hello')).toEqual(notSent('refused'))
  // Nothing is expected to listen on port 9 of this machine, so the connection itself fails.
  expect(await (await startHelp('http://127.0.0.1:9'))('Hello')).toEqual(notSent('offline'))
})
