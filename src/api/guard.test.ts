/*
 * Puts headers straight to the origin guard, without a server: one table for the names in Host and
 * Origin, one for the headers in which a browser says where a request comes from and what it is
 * for.
 */
import { expect, test } from 'vitest'
import { isSameOriginRequest } from './guard.ts'

test.each([
  ['localhost', undefined, true],
  ['LOCALHOST:8787', undefined, true],
  ['127.0.0.1:8787', 'http://127.0.0.1:5173', true],
  ['[::1]:8787', 'http://[::1]', true],
  ['::1', 'https://LocalHost', true],
  [undefined, undefined, false],
  ['', undefined, false],
  ['evil.example', undefined, false],
  ['localhost.evil.example', undefined, false],
  ['127.0.0.1.nip.io:8787', undefined, false],
  ['localhost:80@evil.example', undefined, false],
  ['localhost:8787:8787', undefined, false],
  ['[::1].evil.example', undefined, false],
  ['127.0.0.1', 'null', false],
  ['127.0.0.1', '', false],
  ['127.0.0.1', 'localhost', false],
  ['127.0.0.1', 'https://evil.example', false],
  ['127.0.0.1', 'http://localhost.evil.example', false],
  ['127.0.0.1', 'http://localhost@evil.example', false],
])('Host %j with Origin %j: %s', (host, origin, passes) => {
  expect(isSameOriginRequest({ headers: { host, origin } })).toBe(passes)
})

// Origin is left out since the guard looks at these two headers only without it. A cross-site
// request with no destination is refused like an embedded one.
test.each([
  ['cross-site', 'iframe', false],
  ['cross-site', 'audio', false],
  ['cross-site', undefined, false],
  ['cross-site', 'document', true],
  ['same-origin', 'audio', true],
  ['none', 'document', true],
])('From %s for %s: %s', (site, dest, passes) => {
  const headers = { host: 'localhost', 'sec-fetch-site': site, 'sec-fetch-dest': dest }
  expect(isSameOriginRequest({ headers })).toBe(passes)
})
