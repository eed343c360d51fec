/*
 * Puts a build and its list into a test store, then reads them through the route as a tester
 * would, down to fetching the image from the address it returns.
 */
import { expect, test } from 'vitest'
import { startTestControlPlane, TEST_KEYS } from '../../../test/controlPlane.ts'
import { putJsonObject } from '../spaces.ts'

const headers = { authorization: `Bearer ${TEST_KEYS.CONTROL_PLANE_BUILDS_KEY}` }

test('testers see the builds of the product they ask for, and can fetch them', async () => {
  const { send, store } = await startTestControlPlane()
  const build = { id: '1.2.0-abc1234', key: 'builds/1.2.0-abc1234/Pellucrane.dmg' }
  await putJsonObject(store, build.key, 'an image')
  // A list can only lead to what was put there for it.
  await putJsonObject(store, 'builds/index.json', { builds: [build, { id: 'x', key: 'signups/x.json' }] })

  const { body } = await send('GET', '/v1/builds', { headers })
  // The second entry is dropped because its key doesn't start with `builds/`.
  expect(body).toEqual({ builds: [{ ...build, downloadUrl: expect.any(String) }] })
  expect(await (await fetch(body.builds[0].downloadUrl)).json()).toBe('an image')
  // `app=pro` reads the list under `builds-pro/`, where nothing was put.
  expect((await send('GET', '/v1/builds?app=pro', { headers })).body).toEqual({ builds: [] })
})
