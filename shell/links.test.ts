import { expect, test } from 'vitest'
import { placeOfLink } from './links.ts'

test.each([
  ['http://127.0.0.1:8787/notes#line', 'window'],
  ['http://localhost:5173/', 'window'],
  ['https://pellucrane.example/builds', 'outside'],
  ['mailto:support@pellucrane.example', 'outside'],
  ['x-apple.systempreferences:com.apple.preference.security', 'outside'],
  // Each begins like the app's own address.
  ['http://127.0.0.1:8787@evil.example/', 'outside'],
  ['http://127.0.0.1:8788/', 'outside'],
  ['http://localhost:5173@evil.example/', 'outside'],
  ['http://localhost.evil.example/', 'outside'],
  ['http://[', 'nowhere'],
  ['file:///etc/passwd', 'nowhere'],
])('%s belongs %s', (link, place) => {
  expect(placeOfLink(link, 'http://127.0.0.1:8787')).toBe(place)
})
