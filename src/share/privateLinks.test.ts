import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { startTestControlPlane } from '../../test/controlPlane.ts'
import { type Answer, startMirror } from '../../test/mirror.ts'
import { listenToPrivateLink } from '../../test/openPrivateLink.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { ADDRESSES } from '../shared/buildSettings.ts'
import type { PrivateShareLifetime } from '../shared/privateShare.ts'
import {
  createPrivateShareLink,
  fetchPrivateLinkStats,
  revokePrivateLink,
  shareLinkBaseUrl,
} from './privateLinks.ts'

beforeEach(() => {
  vi.stubEnv('PELLUCRANE_SHARE_KEY_FILE', join(WORKBENCH_HOME, 'share-key'))
  return () => vi.unstubAllEnvs()
})

const create = (lifetime: PrivateShareLifetime, audio = Buffer.from('la la la')) =>
  createPrivateShareLink({
    audio,
    header: { title: 'Quay', contentType: 'audio/mp4', durationSeconds: 3 },
    lifetime,
  })

const answer =
  (status: number, body: object | string): Answer =>
  (response) =>
    response.writeHead(status).end(typeof body === 'string' ? body : JSON.stringify(body))

/** A control plane that lets every Mac register, and then answers so. */
async function answerWith(...answers: Answer[]) {
  const { origin, requests } = await startMirror(Buffer.from('{}'), answer(200, {}), ...answers)
  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  return requests
}

test.each([
  ['1', '', ADDRESSES.privateLinks],
  ['1', 'http://127.0.0.1:9', 'http://127.0.0.1:9'],
  ['0', '', 'http://127.0.0.1:8080'],
])('in production mode %s with the control plane "%s", links lead to %s', (production, base, host) => {
  vi.stubEnv('PELLUCRANE_PRODUCTION', production)
  vi.stubEnv('PELLUCRANE_API_BASE', base)
  expect(shareLinkBaseUrl()).toBe(host)
})

const TOKEN = 'u'.repeat(22)

test.each<[string, PrivateShareLifetime, number, object | string, string]>([
  [
    'its own words',
    'once',
    503,
    { error: 'This control plane has no storage' },
    'This control plane has no storage',
  ],
  ['no words', 'once', 500, 'Oops', "Couldn't create the private link (500)."],
  ['nothing at all', 'unlimited', 204, '', "Couldn't create the private link (204)."],
  ['half an answer', 'unlimited', 200, { token: TOKEN }, "Couldn't create the private link (200)."],
  [
    'no end',
    '24h',
    200,
    { token: TOKEN, uploadUrl: 'http://127.0.0.1:9' },
    "Couldn't create the private link (200).",
  ],
])('a control plane that answers with %s makes no link', async (_what, lifetime, status, body, error) => {
  const requests = await answerWith(answer(status, body))
  await expect(create(lifetime)).rejects.toThrow(error)
  expect(requests).toHaveLength(2)
})

test('sound that the store refuses makes no link', async () => {
  await answerWith(
    (response, _file, { headers }) =>
      response.end(JSON.stringify({ token: TOKEN, uploadUrl: `http://${headers.host}/sound` })),
    answer(403, '<Error/>'),
  )
  await expect(create('unlimited')).rejects.toThrow("Couldn't upload the take (403).")
})

test('the longest take that has room can be heard; one more byte never leaves the Mac', async () => {
  const { origin } = await startTestControlPlane()
  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  const longest = Buffer.alloc(50 * 2 ** 20 - 28, 'la')
  const { link } = await create('unlimited', longest)
  expect(longest.equals((await listenToPrivateLink(link)).sound)).toBe(true)

  const requests = await answerWith()
  await expect(create('unlimited', Buffer.alloc(longest.length + 1))).rejects.toThrow('50 MB limit')
  expect(requests).toEqual([])
})

test.each<[string, number, object | string, object]>([
  ['gone', 404, { error: 'There is no such link' }, { kind: 'gone' }],
  ['not to be told', 403, { error: 'Not yours' }, { kind: 'error', message: 'Not yours' }],
  ['not told', 200, '', { kind: 'error', message: "Couldn't read the link's listens (200)." }],
  ['nonsense', 200, { listens: 3 }, { kind: 'error', message: "Couldn't read the link's listens (200)." }],
  [
    'known in part',
    200,
    {
      lifetime: 'once',
      createdAt: 'today',
      listens: 2,
      log: [{ at: 'now', ip: '::1', more: 1 }, { at: 'now' }],
    },
    {
      kind: 'ok',
      stats: {
        ...{ lifetime: 'once', createdAt: 'today', expiresAt: null, open: true, listens: 2 },
        log: [{ at: 'now', ip: '::1' }],
      },
    },
  ],
])("a link's listens are %s", async (_what, status, body, told) => {
  await answerWith(answer(status, body))
  expect(await fetchPrivateLinkStats(TOKEN)).toEqual(told)
})

test.each([
  [200, '{}', { ok: true }],
  [200, 'ok', { ok: true }],
  [200, '', { ok: true }],
  [204, '', { ok: true }],
  [404, '{}', { ok: true }],
  [404, '', { ok: true }],
  [500, '', { ok: false, error: "Couldn't revoke the link (500)." }],
])(
  'a link whose revoking is answered with %i "%s" is off, or the user learns that it is not',
  async (status, body, result) => {
    await answerWith(answer(status, body))
    expect(await revokePrivateLink(TOKEN)).toEqual(result)
  },
)

test.each([
  ['the sign-in page of a network', 200, '\ufeff\r\n\n <!-- Welcome -->\n<html>Sign in</html>'],
  ['a proxy whose server is away', 404, 'No such host'],
])('%s neither ends a link nor lets this Mac register', async (_what, status, words) => {
  const page = answer(status, words)
  const requests = await answerWith(page, page, answer(200, {}))
  const refused = expect.stringContaining("can't be reached")
  expect(await revokePrivateLink(TOKEN)).toEqual({ ok: false, error: refused })
  expect(await fetchPrivateLinkStats(TOKEN)).toEqual({ kind: 'error', message: refused })
  expect(await revokePrivateLink(TOKEN)).toEqual({ ok: true })

  const { origin } = await startMirror(Buffer.from('{}'), page)
  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  expect(await revokePrivateLink(TOKEN)).toEqual({ ok: false, error: refused })
  expect(await revokePrivateLink(TOKEN)).toEqual({ ok: true })
  expect(requests).toHaveLength(4)
})
