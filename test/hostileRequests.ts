import { usageReport } from '../control-plane/test/sampleReports.ts'
import { pick, type Random } from '../scripts/sample-library/random.ts'
import { makeAccount, type makeDevice } from './controlPlane.ts'

type Device = ReturnType<typeof makeDevice>

/** What they have themselves: a registered device, and the account that it opened. */
export interface Attacker {
  device: Device
  account: ReturnType<typeof makeAccount>
}

/** What somebody who means harm knows of a user: more than they ever could. */
export interface Victim {
  device: Device
  /** Of a link that the user made. */
  token: string
  /** Of a recording that waits for the user's Mac. */
  objectKey: string
}

export interface HostileRequest {
  method: string
  path: string
  headers?: Record<string, string>
  body?: string | Buffer
  /** The answers that may come. */
  told: number[]
}

const ODD_NAMES = [
  ...['..', '.', '%2e%2e', '..%2f..%2fdevices', '%2e%2e%5c', '%00', '%', '%zz', '__proto__', 'constructor'],
  ...[
    'toString',
    '*',
    '$(id)',
    "'--",
    '%F0%9F%8E%B5',
    'x'.repeat(3000),
    'u'.repeat(22),
    'o/..',
    '0..',
    'null',
  ],
]
const ODD_VALUES: unknown[] = [
  ...[null, true, -1, 1e308, '', ' ', '\u0000', '../../x.m4a', 'constructor', '__proto__', 'x'.repeat(9000)],
  ...[[], {}, [null], { toString: 1 }, ['..', 5], { length: 1e9 }],
]
const FIELDS = [
  ...[
    'deviceId',
    'publicKey',
    'sizeBytes',
    'lifetime',
    'header',
    'fileName',
    'objectKeys',
    'message',
    'email',
  ],
  ...['app', 'base', 'words', 'schema', 'installId', 'steps', 'errors', 'env', '__proto__', 'constructor'],
]
const JSON_ROUTES = [
  ...['/v1/device/register', '/v1/share', '/v1/sync/upload', '/v1/sync/ack', '/v1/telemetry'],
  ...['/v1/telemetry/funnel', '/v1/support', '/v1/signups', '/v1/content/help/rollback'],
]
const LOCKED_ROUTES = [
  ...['/v1/builds', '/v1/signups', '/v1/telemetry/summary', '/v1/telemetry/funnel'],
  '/v1/content/help/history?app=1.2.0',
]
const HUGE = Buffer.alloc(2 ** 20 + 1, '[')
const DEEP = HUGE.subarray(0, 16_000)
const MINUTE_MS = 60_000

const REFUSED = [400, 401, 403, 404, 413]

/**
 * A request by somebody who is after what isn't theirs. None of these may change or show anything of the victim's.
 */
export function hostileRequest(
  random: Random,
  { device: own, account }: Attacker,
  victim: Victim,
): HostileRequest {
  const { device, token, objectKey } = victim
  const stats = `/v1/share/${token}/stats`
  const revoke = `/v1/share/${token}/revoke`
  const minutes = (pick(random, [-1, 1]) * (6 + random() * 1e5)) | 0
  const anyAccount = () =>
    pick(random, [
      { headers: account, told: [200] },
      { headers: makeAccount(), told: [403] },
    ])
  const signed = (path: string, body: string, told: number[]): HostileRequest => {
    return { method: 'POST', path, body, headers: { ...own.sign('POST', path, body), ...account }, told }
  }
  const fields = () =>
    `{${Array.from({ length: 1 + random() * 5 }, () => `"${pick(random, FIELDS)}":${JSON.stringify(pick(random, ODD_VALUES))}`)}}`
  const kinds: (() => HostileRequest)[] = [
    // Another one's key with a signature of one's own.
    () => {
      const headers = { ...own.sign('POST', revoke, ''), 'x-device-key': device.keyId }
      return { method: 'POST', path: revoke, headers, told: [401] }
    },
    // A genuine request that was caught: sent late, or for something else.
    () => {
      const headers = device.sign('GET', stats, '', Date.now() + minutes * MINUTE_MS)
      return { method: 'GET', path: stats, headers, told: [401] }
    },
    () => ({ method: 'POST', path: revoke, headers: device.sign('GET', stats), told: [401] }),
    () => {
      const body = JSON.stringify(usageReport())
      const changed = body.replace('"trashActions":12', '"trashActions":13')
      const headers = device.sign('POST', '/v1/telemetry', body)
      return {
        method: 'POST',
        path: '/v1/telemetry',
        headers,
        ...pick(random, [
          { body, told: [200] },
          { body: changed, told: [401] },
        ]),
      }
    },
    // One's own key for another one's things.
    () => ({ method: 'GET', path: stats, headers: own.sign('GET', stats), told: [403] }),
    () => signed(revoke, '{}', [403]),
    () => {
      const objectKeys = [objectKey, `${objectKey}/../x`, 'devices/x.json', '../x', `/${objectKey}`, null]
      return {
        method: 'POST',
        path: '/v1/sync/ack',
        body: JSON.stringify({ objectKeys }),
        ...anyAccount(),
      }
    },
    () => ({ method: 'GET', path: '/v1/sync/pending', ...anyAccount() }),
    () => {
      const headers = {
        authorization: `Bearer ${pick(random, ['', 'undefined', 'null', 'help-key-', 'Admin-Key', own.keyId])}`,
      }
      return { method: 'GET', path: pick(random, LOCKED_ROUTES), headers, told: [401] }
    },
    // Names that mean something to a program.
    () => ({ method: 'GET', path: `/v1/share/${pick(random, ODD_NAMES)}`, told: [400, 404] }),
    () => ({ method: 'POST', path: `/v1/share/${pick(random, ODD_NAMES)}/listen`, told: [400, 404] }),
    () => ({
      method: 'GET',
      path: `/v1/content/help?schema=1&app=${pick(random, ODD_NAMES)}`,
      told: [204, 400],
    }),
    () => signed(pick(random, JSON_ROUTES), fields(), [...REFUSED, 200, 429]),
    () =>
      signed(pick(random, JSON_ROUTES), pick(random, ['', '{', '[', 'null', '"x"', '\u0000', '{"a":1}x']), [
        ...REFUSED,
        429,
      ]),
    // Floods, and more than fits.
    () => signed('/v1/support', JSON.stringify({ message: 'Help!' }), [200, 429]),
    () =>
      random() < 0.1
        ? { method: 'POST', path: pick(random, JSON_ROUTES), body: HUGE, told: [401, 413] }
        : signed('/v1/support', `${DEEP}`, [400]),
  ]
  return pick(random, kinds)()
}
