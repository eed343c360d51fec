/*
 * Checks a support message on its way from validation through the rate limit to the store and the
 * mail, and what each failure leaves behind. The handler runs through `send`, which replaces
 * store, mail service, log, clock and random id and notes what they did in one list, so that the
 * order of effects can be compared as well. RECORD and KEY are what must come out for that fixed
 * time and id, and have to change together with them.
 */
import { expect, test, vi } from 'vitest'
import {
  HOUR_MS,
  handleSupportRequest,
  readSupportEmailConfig,
  SupportRateLimiter,
  type SupportRecord,
  supportEmailPayload,
  supportEmailSubject,
  validateSupportBody,
} from './support.ts'

const RECORD: SupportRecord = {
  message: 'Hello\n\nworld',
  replyEmail: 'ada@example.org',
  appVersion: '1.4.0',
  commit: '1f3ef2d',
  macosVersion: '26.1',
  device: 'k3y',
  receivedAt: '2026-10-19T08:05:09.123Z',
}
/**
 * The time of RECORD with its colons and dot as dashes, then the first 12 hex digits of the id
 * that `send` hands out.
 */
const KEY = 'support/2026-10-19T08-05-09-123Z-3f2a9c0d41e7.json'
const CALLER = { ok: true, device: 'k3y' } as const

// The limits are met from just above: 5001 characters of message, and an address of 243 + 12 =
// 255.
test.each<[string, unknown]>([
  ['message is required', null],
  ['message is required', { message: ' \n ' }],
  ['message is required', { message: ['Hello'] }],
  ['message is longer than 5000 characters', { message: 'x'.repeat(5001) }],
  ['replyEmail must be a string', { message: 'x', replyEmail: 7 }],
  ['replyEmail is not a valid email address', { message: 'x', replyEmail: 'ada@org' }],
  ['replyEmail is not a valid email address', { message: 'x', replyEmail: 'a@b@example.org' }],
  ['replyEmail is not a valid email address', { message: 'x', replyEmail: `${'a'.repeat(243)}@example.org` }],
])('a message is refused with "%s"', (error, body) => {
  expect(validateSupportBody(body)).toEqual({ ok: false, error })
})

test('a message is kept trimmed, with what is known of the app', () => {
  // The message has 5002 characters with its spaces and passes, since its length is tested after
  // trimming. Facts about the app are cut to 40 characters or become null, and don't get a message
  // refused.
  const body = {
    message: ` ${'x'.repeat(5000)} `,
    replyEmail: ' a@b.c ',
    appVersion: '1'.repeat(50),
    commit: 7,
  }
  expect(validateSupportBody(body)).toEqual({
    ok: true,
    value: {
      message: 'x'.repeat(5000),
      replyEmail: 'a@b.c',
      appVersion: '1'.repeat(40),
      commit: null,
      macosVersion: null,
    },
  })
  // A blank address counts as none given, not as an invalid one.
  expect(validateSupportBody({ message: 'x', replyEmail: '  ' })).toMatchObject({
    value: { replyEmail: null },
  })
})

test('a device has five messages in any hour, and the refused ones take no place', () => {
  const limiter = new SupportRateLimiter()
  const minute = HOUR_MS / 60
  const isLimited = (device: string, minutes: number) => limiter.limited(device, minutes * minute)
  // The calls run in this order on one limiter, so each answer depends on those before it.
  expect([0, 10, 20, 30, 40, 50, 59].map((at) => isLimited('one', at))).toEqual([
    ...[false, false, false, false, false],
    ...[true, true],
  ])
  expect(isLimited('other', 59)).toBe(false)
  // The message of minute 0 is exactly an hour old and no longer counts, which leaves 10, 20, 30
  // and 40. Had the refused ones of 50 and 59 been counted, this would be refused, too.
  expect(isLimited('one', 60)).toBe(false)
  // With minute 60 taken, there are five again.
  expect(isLimited('one', 61)).toBe(true)
})

test('devices that fell silent are forgotten', () => {
  const limiter = new SupportRateLimiter()
  for (let at = 0; at < 1000; at++) limiter.limited(`device ${at}`, at)
  // The time 0 has just run out, so `device 0` is dropped and put back at the end. The sweep stops
  // at `device 1`, whose time of 1 ms still counts: 999 + 1 are left.
  limiter.limited('device 0', HOUR_MS)
  expect(limiter.devices).toBe(1000)
  // Two hours after the last message nobody is recent, and the sweep clears the whole map before
  // it adds this device.
  limiter.limited('one more', 3 * HOUR_MS)
  expect(limiter.devices).toBe(1)
})

/** Handles one message, and answers what came of it. */
async function send({ mail = [], storeFails = false }: { mail?: Response[]; storeFails?: boolean } = {}) {
  const did: unknown[] = []
  // Answers with the given responses in turn, and fails like a broken network once there are none.
  const fetchFn = vi.fn(async () => {
    did.push('mail')
    return mail.shift() ?? Promise.reject(new Error('fetch failed'))
  })
  // The body claims a device and a time of its own; the record must take both from the caller and
  // the clock.
  const reply = handleSupportRequest(
    CALLER,
    { ...RECORD, device: 'a claim', receivedAt: 'a claim' },
    {
      limiter: new SupportRateLimiter(),
      // Fails before it notes anything, so a failed store leaves no trace in `did`.
      store: async (key, record) => {
        if (storeFails) throw new Error('The store is away')
        did.push([key, record])
      },
      email: { apiKey: 'secret', to: 'help@example.org', fetchFn },
      log: (event, fields) => did.push({ event, ...fields }),
      now: () => new Date(RECORD.receivedAt),
      randomId: () => '3f2a9c0d-41e7-4b6a-9d2c-7e51f0a8b364',
    },
  )
  // An error is returned as the reply, so that a test can still look at what was done before it.
  return { reply: await reply.catch((error) => error), did, fetchFn }
}

test('a message is stored first, then mailed', async () => {
  const { reply, did, fetchFn } = await send({ mail: [new Response('{}')] })
  expect(reply).toEqual({ status: 200, body: { ok: true } })
  expect(did).toEqual([[KEY, RECORD], 'mail', { event: 'support.received', objectKey: KEY, emailed: true }])
  // The mock is declared without parameters, so the cast is needed to reach the request it was
  // called with.
  const [[, request]] = fetchFn.mock.calls as unknown as [[string, RequestInit]]
  expect(request.headers).toMatchObject({ Authorization: 'Bearer secret' })
  expect(JSON.parse(String(request.body))).toEqual(supportEmailPayload(RECORD, 'help@example.org', KEY))
})

// The service refuses the first mail; for the second there's no response left, so the request
// itself fails.
test.each([
  [[new Response('No such key', { status: 500 })], 'Resend answered 500: No such key'],
  [[], 'fetch failed'],
])('a message that could not be mailed is received all the same', async (mail, error) => {
  const { reply, did } = await send({ mail })
  expect(reply).toEqual({ status: 200, body: { ok: true } })
  // The first two entries are the stored record and the attempt to mail it.
  expect(did.slice(2)).toEqual([
    { event: 'support.email_failed', objectKey: KEY, error },
    { event: 'support.received', objectKey: KEY, emailed: false },
  ])
})

test('a message that could not be stored is neither mailed nor told as received', async () => {
  const { reply, did } = await send({ storeFails: true })
  // The handler doesn't catch what the store throws, so the caller can't take the message for
  // received.
  expect(reply).toEqual(new Error('The store is away'))
  expect(did).toEqual([])
})

test('the e-mail says who wrote, and from which app', () => {
  // The subject folds the line breaks into one space, while the text keeps them.
  expect(supportEmailPayload(RECORD, 'help@example.org', KEY)).toMatchObject({
    to: ['help@example.org'],
    subject: 'Pellucrane support: Hello world',
    reply_to: 'ada@example.org',
    text: `Hello\n\nworld\n\n---\nReply to: ada@example.org\nApp: 1.4.0 (1f3ef2d)\nmacOS: 26.1\nDevice: k3y\nStored: ${KEY}`,
  })
  const bare = { ...RECORD, replyEmail: null, appVersion: null, commit: null, macosVersion: null }
  const payload = supportEmailPayload(bare, 'help@example.org', KEY)
  // Without an address the field is left out, not sent as null.
  expect(payload).not.toHaveProperty('reply_to')
  expect(payload.text).toContain(
    'Reply to: (no email given)\nApp: unknown (unknown commit)\nmacOS: unknown\n',
  )
  // Half an emoji would make the service refuse the whole e-mail.
  expect(supportEmailSubject(`${'x'.repeat(59)}🎸`)).toBe(`Pellucrane support: ${'x'.repeat(59)}`)
})

test('messages are mailed only when both settings are there', () => {
  const env = { RESEND_API_KEY: ' key ', SUPPORT_EMAIL_TO: 'help@example.org' }
  expect(readSupportEmailConfig(env)).toEqual({ apiKey: 'key', to: 'help@example.org' })
  // A blank setting is trimmed to nothing and counts as missing.
  expect(readSupportEmailConfig({ ...env, SUPPORT_EMAIL_TO: ' ' })).toBeNull()
})
