/*
 * Runs two server processes on one store to show that simultaneous listens are neither lost nor
 * granted twice, and that killing one server leaves the store usable for the other. The servers
 * have no memory in common, so their agreement has to come from how they write to the store.
 */
import { expect, test } from 'vitest'
import { ask, registerDevice, startTestStore } from '../../test/controlPlane.ts'
import { startControlPlaneProcess } from '../../test/controlPlaneProcess.ts'
import { getJsonObject, listPrefix } from './spaces.ts'

const SHARE = { sizeBytes: 100, header: 'aGVhZGVy' }

/** Two servers with one store. */
async function startTwo() {
  const { settings, config } = await startTestStore()
  const servers = await Promise.all([startControlPlaneProcess(settings), startControlPlaneProcess(settings)])
  const [first, second] = servers
  const mac = await registerDevice(first.origin)
  // Shares are made through the device registered at the first server, so a listen at the second
  // has to find them in the store.
  const share = async (lifetime: string) => {
    const { body } = await mac.send('POST', '/v1/share', { ...SHARE, lifetime })
    return `/v1/share/${body.token}`
  }
  return { config, first, second, mac, share }
}

/**
 * Starts the work without waiting in between, so that the requests overlap.
 */
const times = <T>(count: number, work: (at: number) => Promise<T>) =>
  Promise.all(Array.from({ length: count }, (_, at) => work(at)))

test('two servers on one store count every listen, and open a link for one listen once', async () => {
  const { first, second, mac, share } = await startTwo()
  const listenAtBoth = async (path: string, count: number) => {
    const listens = await times(count, (at) => {
      // Odd requests go to the first server and even ones to the second: 15 each of 30.
      const { origin } = at % 2 ? first : second
      return ask(`${origin}${path}/listen`, 'POST')
    })
    return listens.filter(({ status }) => status === 200).length
  }
  const often = await share('unlimited')
  expect(await listenAtBoth(often, 30)).toBe(30)
  // The stored count is checked too, because an overwritten update would leave it below 30
  // although each listen was answered with 200.
  expect((await mac.send('GET', `${often}/stats`)).body.listens).toBe(30)
  expect(await listenAtBoth(await share('once'), 20)).toBe(1)
})

test('a server that is killed in the middle of its writes leaves whole records, and all that it confirmed', async () => {
  const { config, first, second, share } = await startTwo()
  const path = await share('unlimited')
  let confirmed = 0
  await times(16, async (at) => {
    for (let asked = 0; asked < 20; asked++) {
      const reply = await ask(`${first.origin}${path}/listen`, 'POST').catch(() => null)
      if (!reply) return
      confirmed++
      // The counter rises by one with no await before this test, so exactly one of the 16 loops
      // sees 40 and kills the server. Up to 320 listens are planned, so others are still under
      // way; their failed requests end their loops.
      if (confirmed === 40) await first.kill()
      // Others write new records all the while.
      if (at % 2) await registerDevice(first.origin).catch(() => null)
    }
  })
  expect(confirmed).toBeGreaterThanOrEqual(40)
  for (const { objectKey } of await listPrefix(config, '')) {
    expect(await getJsonObject(config, objectKey)).toBeTypeOf('object')
  }
  const [record] = await listPrefix(config, 'shares/')
  const stored = (await getJsonObject(config, record?.objectKey ?? '')) as { listens: number; log: unknown[] }
  // May be more than was confirmed: a listen can be written just before the kill and its answer
  // lost.
  expect(stored.listens).toBeGreaterThanOrEqual(confirmed)
  // The count and the log lie in one record, so a write has to bring both or neither.
  expect(stored.log).toHaveLength(stored.listens)
  expect((await ask(`${second.origin}${path}/listen`, 'POST')).status).toBe(200)
})
