import { existsSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { startTestControlPlane } from '../../test/controlPlane.ts'
import { startMirror } from '../../test/mirror.ts'
import { useStandIns } from '../../test/standIns.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'

/** As in a process that has just started on a Mac. */
async function startAfresh() {
  // The store and the pending key live in module variables, so only a fresh import forgets them.
  // The platform is set on a module imported after the reset, because an earlier instance wouldn't
  // be the one that the new imports see.
  vi.resetModules()
  const { pretendPlatform } = await import('../runtime/hostPlatform.ts')
  pretendPlatform('darwin')
  const { deviceSignedHeaders } = await import('./deviceSignedHeaders.ts')
  return { ...(await import('./signingKey.ts')), deviceSignedHeaders }
}

beforeEach(() => {
  vi.stubEnv('PELLUCRANE_SHARE_KEY_FILE', '')
  return () => vi.unstubAllEnvs()
})

const ITEM = 'com.pellucrane.share-key mac:'
const BODY = JSON.stringify({ sizeBytes: 100, lifetime: 'once', header: 'aGVhZGVy' })

test('a Mac makes one key, keeps it in the Keychain, and is known by it ever after', async () => {
  const { state } = useStandIns()
  const { origin, send } = await startTestControlPlane()
  const share = async ({ deviceSignedHeaders }: Awaited<ReturnType<typeof startAfresh>>) => {
    const headers = await deviceSignedHeaders(origin, 'POST', '/v1/share', BODY)
    return (await send('POST', '/v1/share', { headers, body: BODY })).body.token as string
  }
  const first = await startAfresh()
  // Both requests start before a key exists. They wait for the same promise, so the log shows one
  // search and one added item instead of two competing keys.
  const [token] = await Promise.all([share(first), share(first)])
  const calls = () => readFileSync(join(state, 'security.log'), 'utf8').trim().split('\n')
  expect(calls()).toEqual([
    expect.stringContaining(`find-generic-password ${ITEM}`),
    expect.stringMatching(new RegExp(`^add-generic-password ${ITEM}\\S+ PelluCrane share key$`)),
  ])

  const later = await startAfresh()
  const path = `/v1/share/${token}/stats`
  const headers = await later.deviceSignedHeaders(origin, 'GET', path, '')
  expect((await send('GET', path, { headers })).status).toBe(200)
  // The third call is the new process's search. It found the key, so nothing was added, and the
  // stats open to it.
  expect(calls()).toHaveLength(3)
})

test.each(['music', 'pro'])(
  'the key of %s is kept under the id that the hardware alone gives',
  async (product) => {
    useStandIns()
    vi.stubEnv('PELLUCRANE_APP', product)
    const { shareDeviceId } = await startAfresh()
    expect(shareDeviceId()).toBe('mac:d204824a-c634-4ee4-8211-7907c84474be')
  },
)

test('a Keychain that refuses fails the request that needs the key, and not the next one', async () => {
  const { state, refuse } = useStandIns()
  const { shareKey } = await startAfresh()
  refuse('security', 'The user name or passphrase you entered is not correct.')
  // Status 36 is neither success nor "not found". The read must throw here: taking it for a
  // missing item would make a new key in place of the one that exists.
  await expect(shareKey()).rejects.toThrow('Keychain read failed (36)')
  rmSync(join(state, 'security.refuse'))
  // The rejected promise was forgotten, so this call reads the Keychain again.
  expect((await shareKey()).keyId).toMatch(/^[\w-]{22}$/)
})

test('a registration that failed is tried again; one that went through is enough for each control plane', async () => {
  const { shareKey, deviceSignedHeaders } = await startAfresh()
  const refuseOnce = await startMirror(Buffer.from('{}'), (response) =>
    response.writeHead(500).end('{"error":"Try again later."}'),
  )
  const other = await startMirror(Buffer.from(''))
  // This still takes effect after the import, because the store is chosen on the first call of
  // `shareKey`.
  vi.stubEnv('PELLUCRANE_SHARE_KEY_FILE', join(process.env.PELLUCRANE_HOME ?? '', 'share-key'))
  const key = await shareKey()
  const sign = (origin: string) => deviceSignedHeaders(origin, 'GET', '/', '', key)
  await expect(sign(refuseOnce.origin)).rejects.toThrow('Try again later.')
  await sign(refuseOnce.origin)
  await Promise.all([sign(refuseOnce.origin), sign(other.origin), sign(other.origin)])
  // The first control plane saw the failed registration and its repeat; the third signing needed
  // none. The other was asked for twice at the same time and still saw one.
  expect([refuseOnce.requests.length, other.requests.length]).toEqual([2, 1])
})

test('a run with a key file of its own leaves the Keychain alone', () =>
  withTempFolder('pellucrane-key-', async (folder) => {
    const { state } = useStandIns()
    const path = join(folder, 'new', 'share-key')
    vi.stubEnv('PELLUCRANE_SHARE_KEY_FILE', path)
    const { keyId } = await (await startAfresh()).shareKey()
    expect(statSync(path).mode & 0o777).toBe(0o600)
    expect((await (await startAfresh()).shareKey()).keyId).toBe(keyId)
    writeFileSync(path, '\n')
    // A file with nothing but a line break is trimmed to nothing and read as no key, so a new one
    // is made.
    expect((await (await startAfresh()).shareKey()).keyId).not.toBe(keyId)
    expect(existsSync(join(state, 'security.log'))).toBe(false)
  }))
