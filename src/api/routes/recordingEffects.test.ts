/*
 * Sends effects to the route and reads them back, with keys and values that are easily lost or
 * wrongly kept. Each step builds on what the one before it stored.
 */
import { expect, test } from 'vitest'
import { startTestServer } from '../../../test/apiServer.ts'

test('effects come back as they were sent, for whatever is called a recording', async () => {
  const { send } = await startTestServer({ recordings: [] })
  const post = (body: object) => send('POST', '/api/recording-effects', body)
  const a = { gains: [1, 2] }
  // Parsed, because in an object literal this __proto__ would set the prototype and make no key.
  // The values 5 and [] are no effects and must not come back.
  const set = JSON.parse('{ "__proto__": { "masterDb": 3 }, "b": 5, "c": [], "": {} }')
  expect(await post({ set: { ...set, a } })).toMatchObject({ status: 200 })
  const { body } = await post({ set, onlyMissing: true })
  expect(Object.entries((body as { effects: object }).effects).sort()).toEqual([
    ['__proto__', { masterDb: 3 }],
    ['a', a],
  ])
  const missing = { set: { a: null, ['__proto__']: null, d: {} }, onlyMissing: true }
  // With onlyMissing, null doesn't remove what is there, and only d is added.
  expect(await post(missing)).toMatchObject({ body: { effects: { a, d: {} } } })
  await post({ set: { a: null } })
  expect(
    Object.keys(((await send('GET', '/api/recording-effects')).body as { effects: object }).effects),
  ).not.toContain('a')
  const refused = { status: 400, body: { error: 'set must be an object of recording ids' } }
  expect(await post({ set: [] })).toEqual(refused)
  expect(await send('POST', '/api/recording-effects')).toEqual(refused)
})
