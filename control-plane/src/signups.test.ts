/*
 * Checks the functions that tidy a sign-up and read a stored one, without a server or a store. The
 * tables pair an input with its whole result, error text included, because the wording is part of
 * what is returned. Required or typed fields are refused when wrong, while campaign tags and
 * stored fields fall back to null.
 */
import { expect, test } from 'vitest'
import {
  normalizeSignupContact,
  normalizeSignupEmail,
  normalizeSignupReferrer,
  normalizeSignupUtm,
  parsePlatformFromUserAgent,
  parseSignupRecord,
} from './signups.ts'

test.each([
  [' Ada@Example.ORG ', { ok: true, email: 'ada@example.org' }],
  ['ada@mail.io', { ok: true, email: 'ada@mail.io' }],
  ['ada@mail.c', { ok: false, error: 'Enter a valid email address.' }],
  [`${'a'.repeat(243)}@example.org`, { ok: false, error: 'email is too long' }],
  [7, { ok: false, error: 'email is required' }],
  ['  ', { ok: false, error: 'email is required' }],
])('the address %j gives %j', (sent, result) => {
  expect(normalizeSignupEmail(sent)).toEqual(result)
})

// With two wrong fields, the first in order is the one reported: the name of 101 characters hides
// the last name that isn't text.
test.each([
  [{}, { ok: true, contact: { firstName: null, lastName: null, phone: null } }],
  [
    { firstName: ' Ada \t Mary ', lastName: ' ', phone: '+1 555  010' },
    { ok: true, contact: { firstName: 'Ada Mary', lastName: null, phone: '+1 555 010' } },
  ],
  [
    { firstName: 'a'.repeat(101), lastName: 7 },
    { ok: false, error: 'first name is too long' },
  ],
  [{ lastName: 7 }, { ok: false, error: 'last name must be text' }],
  [{ phone: '1'.repeat(41) }, { ok: false, error: 'phone is too long' }],
])('the contact %j gives %j', (sent, result) => {
  expect(normalizeSignupContact(sent)).toEqual(result)
})

test('what brought a visitor is kept as far as it makes sense', () => {
  // The long source is cut to 100 characters and the number becomes null, yet the result is still
  // ok.
  expect(normalizeSignupUtm({ utmSource: 's'.repeat(150), utmMedium: 7, utmCampaign: ' spring ' })).toEqual({
    ok: true,
    utm: { source: 's'.repeat(100), medium: null, campaign: 'spring' },
  })
  expect(normalizeSignupUtm({ utmSource: ' ', utmMedium: '', utmCampaign: null })).toEqual({
    ok: true,
    utm: null,
  })
  expect(normalizeSignupReferrer('  ')).toEqual({ ok: true, referrer: null })
  // The spaces around it don't count: 502 characters come in and 500 remain, which is just
  // allowed.
  expect(normalizeSignupReferrer(` ${'r'.repeat(500)} `)).toEqual({ ok: true, referrer: 'r'.repeat(500) })
  expect(normalizeSignupReferrer('r'.repeat(501))).toEqual({ ok: false, error: 'referrer is too long' })
  expect(normalizeSignupReferrer({})).toEqual({ ok: false, error: 'referrer must be a string' })
})

// The iPad and Android rows each hold words of two platforms, so they depend on the order of the
// patterns.
test.each([
  ['Mozilla/5.0 (iPad; CPU OS 18_0 like Mac OS X)', 'iOS'],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)', 'macOS'],
  ['Mozilla/5.0 (Windows NT 10.0; Win64; x64)', 'Windows'],
  ['Mozilla/5.0 (Linux; Android 15)', 'Linux'],
  ['curl/8.5.0', 'Other'],
  ['', 'Unknown'],
])('%j is %s', (userAgent, platform) => {
  expect(parsePlatformFromUserAgent(userAgent)).toBe(platform)
})

test('a stored sign-up is read whatever form it came from', () => {
  // An unknown design is dropped, a missing date becomes an empty text, and the platform is worked
  // out from the user agent.
  expect(parseSignupRecord({ email: 'ada@example.org', userAgent: 'curl/8.5.0', design: 'bold' })).toEqual({
    email: 'ada@example.org',
    firstName: null,
    lastName: null,
    phone: null,
    createdAt: '',
    userAgent: 'curl/8.5.0',
    referrer: null,
    utm: null,
    platform: 'Other',
    source: null,
  })
  const stored = {
    email: 'ada@example.org',
    userAgent: 'curl/8.5.0',
    platform: 'macOS',
    design: 'quiet',
    utm: { source: '', medium: 7 },
  }
  // A stored platform wins over the user agent, which alone would give "Other". The tags hold only
  // an empty text and a number, so nothing is left of them.
  expect(parseSignupRecord(stored)).toMatchObject({ platform: 'macOS', design: 'quiet', utm: null })
  // Without an address there is no record, whatever else is stored.
  expect(parseSignupRecord({ createdAt: '2026-10-19T08:05:09.123Z' })).toBeNull()
})
