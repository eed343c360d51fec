/*
 * Posts sign-up forms to a test control plane and reads them back through the admin list. One test
 * pins down the exact shape of a stored record, the other the hourly limit for each internet
 * address.
 */
import { expect, test } from 'vitest'
import { startTestControlPlane } from '../../../test/controlPlane.ts'

test('who signs up on the web site is on the list', async () => {
  let now = new Date('2026-10-19T08:05:09.123Z')
  const { send } = await startTestControlPlane({ now: () => now })
  const signUp = (body: unknown) =>
    send('POST', '/v1/signups', { body, headers: { 'user-agent': 'Mozilla/5.0 (Macintosh)' } })
  // The address comes back trimmed and in lower case. Fields that weren't sent are stored as null,
  // but design is left out altogether when there is none.
  expect((await signUp({ email: ' Ada@Example.org ', utmSource: 'forum', design: 'quiet' })).status).toBe(200)
  now = new Date('2026-10-20T08:00:00.000Z')
  expect((await signUp({ email: 'bo@example.org', firstName: 'Bo' })).status).toBe(200)
  // Both forms here are refused and leave no record, so the list below holds just two.
  expect((await signUp({ email: 'bo@example.org', phone: 7 })).body).toEqual({ error: 'phone must be text' })
  // A body that can't be parsed counts as a form without fields, so the first required one is
  // reported.
  expect((await signUp('no JSON')).body).toEqual({ error: 'email is required' })

  const { body } = await send('GET', '/v1/signups', { headers: { authorization: 'Bearer admin-key' } })
  expect(body.signups).toEqual([
    {
      email: 'ada@example.org',
      firstName: null,
      lastName: null,
      phone: null,
      createdAt: '2026-10-19T08:05:09.123Z',
      userAgent: 'Mozilla/5.0 (Macintosh)',
      referrer: null,
      utm: { source: 'forum', medium: null, campaign: null },
      platform: 'macOS',
      source: 'web',
      design: 'quiet',
    },
    expect.objectContaining({ email: 'bo@example.org', firstName: 'Bo', utm: null }),
  ])
})

test('twenty sign-ups an hour come from one address, and a mistyped one takes no place', async () => {
  const { send } = await startTestControlPlane({ env: { CONTROL_PLANE_PROXY: '1' } })
  const signUp = async (from: string, email = 'ada@example.org') => {
    const headers = { 'X-Forwarded-For': from }
    return (await send('POST', '/v1/signups', { headers, body: { email } })).status
  }
  // Answered with 400 and not counted: twenty good ones still follow before the 21st gets 429. The
  // other address has a count of its own.
  expect(await signUp('203.0.113.7', 'ada')).toBe(400)
  for (let times = 0; times < 20; times++) expect(await signUp('203.0.113.7')).toBe(200)
  expect(await signUp('203.0.113.7')).toBe(429)
  expect(await signUp('203.0.113.8')).toBe(200)
})
