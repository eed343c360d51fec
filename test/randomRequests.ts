import { connect } from 'node:net'
import { pick, type Random } from '../scripts/sample-library/random.ts'
import type { Route } from '../src/api/route.ts'

const OWN_HOSTS = ['localhost', '127.0.0.1:8787', '[::1]:1', '::1', 'LOCALHOST']
const FOREIGN_HOSTS = [
  null,
  '',
  'evil.example',
  'localhost.evil.example',
  '127.0.0.1.nip.io',
  'localhost@x',
  '0',
]
const OWN_ORIGINS = [null, null, 'http://localhost:5173', 'http://127.0.0.1']
/**
 * The string 'null' goes out as a header value, whereas null in the other lists leaves the header
 * out.
 */
const FOREIGN_ORIGINS = ['null', 'https://evil.example', 'http://localhost.evil.example', 'file://', 'x']

const METHODS = ['GET', 'HEAD', 'POST', 'PUT', 'PATCH', 'DELETE', 'OPTIONS', 'TRACE', 'PROPFIND']

const ODD_SEGMENTS = [
  ...['..', '.', '', '%2e%2e', '%2E%2e%2F%2e%2e', '..%2f..%2f..%2f..%2fetc%2fpasswd', '%2Fetc%2Fpasswd'],
  ...[
    '..%5c..%5c',
    '%00',
    '%',
    '%zz',
    '%E0%A4',
    '%F0%9F%8E%B5',
    'é',
    '__proto__',
    'constructor',
    "'; DROP--",
  ],
  ...['a'.repeat(3000), '*', '$ids', '%25', '%252e%252e', 'package.json', 'index.html', '-1', 'NaN', 'null'],
]
const ODD_QUERIES = [
  '',
  '',
  '?',
  '?limit=-1',
  '?limit=%',
  '?limit=1e99&limit=2',
  '?path=/etc/passwd',
  '?%00=%ff',
]

const NAMES = [
  ...[
    'ids',
    'sourceIds',
    'sourceId',
    'id',
    'state',
    'title',
    'name',
    'segments',
    'text',
    't',
    'marks',
    'tags',
  ],
  ...[
    'items',
    'labels',
    'reviewed',
    'rating',
    'note',
    'trimStartSeconds',
    'trimEndSeconds',
    'category',
    'members',
  ],
  ...['__proto__', 'patches', 'recordings', 'contentStyle', 'speechKind', 'path', 'start', 'end', 'style'],
]

function randomValue(random: Random, known: readonly unknown[], depth = 0): unknown {
  const many = <T>(make: () => T) => Array.from({ length: Math.floor(random() * 4) }, make)
  const inner = () => randomValue(random, known, depth + 1)
  // `Object.fromEntries` makes `__proto__` an own property, so it reaches the JSON text like any
  // other key.
  const values = [
    () => pick(random, known),
    () =>
      pick(random, [
        null,
        true,
        false,
        0,
        -1,
        1.5,
        1e308,
        '',
        ' ',
        '\u0000',
        '💿',
        '../../x',
        'x'.repeat(5000),
      ]),
    () => many(inner),
    () => Object.fromEntries(many(() => [pick(random, NAMES), inner()])),
  ]
  // The top level is always an array or object, so cutting the last character off its JSON always
  // breaks it. Depths 1 to 3 may be anything; from depth 4 only plain values are left, which ends
  // the recursion.
  return pick(random, depth === 0 ? values.slice(2) : depth > 3 ? values.slice(0, 2) : values)()
}

export interface RandomRequest {
  text: string
  method: string
  /** Whether the guard should let it through. */
  isOwn: boolean
  /** False when it isn't HTTP as it should be, so that any answer or none will do. */
  isValid: boolean
}

/** A request as no window sends it, though often for a route that there is. `known` are ids and words that mean something. */
export function randomRequest(
  random: Random,
  routes: readonly Pick<Route, 'method' | 'path'>[],
  known: readonly string[],
): RandomRequest {
  const route = pick(random, routes)
  // Known words are encoded here, but the odd segments go in as they stand: encoding would turn
  // '%2e' into '%252e'.
  const segment = () => pick(random, [...known.map(encodeURIComponent), ...ODD_SEGMENTS])
  // The replacer is a function, so each parameter of a route draws a value of its own.
  const paths = [
    () => route.path.replaceAll(/:\w+/g, () => encodeURIComponent(pick(random, known))),
    () => route.path.replaceAll(/:\w+/g, segment),
    () => `${route.path.replaceAll(/:\w+/g, segment)}/${segment()}`,
    () => `/${segment()}/${segment()}/${segment()}`,
  ]
  const method = random() < 0.7 ? route.method : pick(random, METHODS)
  const isOwn = random() < 0.9
  // A request that isn't own has just one foreign header, either Host or Origin, so neither check
  // can hide behind the other.
  const foreignHost = !isOwn && random() < 0.5
  const host = pick(random, foreignHost ? FOREIGN_HOSTS : OWN_HOSTS)
  const origin = pick(random, isOwn || foreignHost ? OWN_ORIGINS : FOREIGN_ORIGINS)
  const json = JSON.stringify(randomValue(random, known))
  const hasBody = !['GET', 'HEAD', 'OPTIONS', 'TRACE'].includes(method) || random() < 0.1
  const body = hasBody ? pick(random, [json, json, json, json.slice(0, -1), '', '{"a":', '\u0000\uFFFF']) : ''
  const isWhole = random() < 0.95
  const target = `${pick(random, paths)()}${pick(random, ODD_QUERIES)}`
  // Counts bytes, not characters: '💿' is four. For a two-byte body the wrong lengths include 1, 3
  // and 1000000002, while 1e99 is written as "1e+99", which isn't a number in HTTP.
  const length = Buffer.byteLength(body) + (isWhole ? 0 : pick(random, [-1, 1, 1e9, 1e99, Number.NaN]))
  const head = [
    `${method} ${target} HTTP/1.1`,
    ...(host === null ? [] : [`Host: ${host}`]),
    ...(origin === null ? [] : [`Origin: ${origin}`]),
    `Content-Length: ${length}`,
    'Connection: close',
  ]
  // An 'é' in the target makes the request invalid, but '%zz' or broken JSON doesn't: those still
  // call for a proper answer.
  return {
    text: `${head.join('\r\n')}\r\n\r\n${body}`,
    method,
    isOwn,
    isValid: isWhole && /^[!-~]*$/.test(target),
  }
}

/** Sends the bytes as they are and answers all that came back. */
export function sendRaw(port: number, text: string, patienceMs: number) {
  return new Promise<{ status: number | null; text: string }>((resolve) => {
    const chunks: Buffer[] = []
    const socket = connect(port, '127.0.0.1', () => socket.write(text))
    // This limits silence, not total time: traffic starts the count again.
    socket.setTimeout(patienceMs, () => socket.destroy())
    socket.on('data', (chunk) => chunks.push(chunk))
    // A server that closes while the rest of a broken request is still on its way resets the connection.
    socket.on('error', () => {})
    // 'close' also follows an error or a timeout, so the promise resolves in those cases too, with
    // a null status if no status line came.
    socket.on('close', () => {
      const reply = Buffer.concat(chunks).toString('latin1')
      const end = reply.indexOf('\r\n\r\n')
      const status = /^HTTP\/1\.1 (\d{3}) /.exec(reply)?.[1]
      resolve({ status: status ? Number(status) : null, text: reply.slice(end + 4) })
    })
  })
}
