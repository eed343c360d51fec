import { expect, test } from 'vitest'
import { validateProfile } from '../shared/profile.ts'
import { parseTermsAcceptance, stampTermsAcceptance } from './terms.ts'
import { senderNameFromProfile, senderWebsiteFromProfile } from './userProfile.ts'

const links = (count: number) => Array.from({ length: count }, (_, n) => `site${n}.org`)

test.each([
  [null, null],
  [{ firstName: ' ', email: '', links: [' '] }, null],
  [{ lastName: ' Lovelace ' }, { firstName: '', lastName: 'Lovelace' }],
  [{ firstName: ` ${'a'.repeat(195)}${' '.repeat(9)}` }, { firstName: 'a'.repeat(195) }],
  [
    { phone: '+1 (555) 010-9999', email: null },
    { firstName: '', phone: '+1 (555) 010-9999' },
  ],
  [{ links: [...links(19), '', ' '] }, { firstName: '', links: links(19) }],
])('%j is kept as %j', (given, profile) => {
  expect(validateProfile(given)).toEqual({ ok: true, profile })
})

test.each([
  [['Ada'], 'profile must be an object or null'],
  [undefined, 'profile must be an object or null'],
  [{ firstName: 1, lastName: 2 }, 'profile.firstName must be a string'],
  [{ lastName: 'a'.repeat(201) }, 'profile.lastName is too long (200 characters at most)'],
  [{ email: 'ada@org' }, "profile.email doesn't look like an email address"],
  [{ email: 'a da@x.org' }, "profile.email doesn't look like an email address"],
  [{ phone: '123456' }, "profile.phone doesn't look like a phone number"],
  [{ phone: '1234567x' }, "profile.phone doesn't look like a phone number"],
  [{ links: ['a.org', 3] }, 'profile.links must be a list of strings'],
  [{ links: links(21) }, 'profile.links holds 20 links at most'],
  [{ links: ['a'.repeat(501)] }, 'each link in profile.links is 500 characters at most'],
])('%j is refused', (given, error) => {
  expect(validateProfile(given)).toEqual({ ok: false, error })
})

test('a private link names its sender by first name at least', () => {
  expect(senderNameFromProfile({ firstName: ' Ada ', lastName: ' ' })).toBe('Ada')
  expect(senderNameFromProfile({ firstName: 'Ada', lastName: 'Lovelace' })).toBe('Ada Lovelace')
  expect(senderNameFromProfile({ firstName: ' ', lastName: 'Lovelace' })).toBeNull()
  expect(senderNameFromProfile(null)).toBeNull()
})

test.each([
  [
    ['mailto:ada@x.org', 'localhost', 'two words.org', 'x.org:8080', 'Songs.Example.org'],
    'https://songs.example.org/',
  ],
  [['http://x.org/a'], 'http://x.org/a'],
  [['ftp://x.org'], null],
])('of %j the website is %s', (given, website) => {
  expect(senderWebsiteFromProfile({ firstName: '', links: given })).toBe(website)
})

test('terms are accepted as a whole or not at all', () => {
  const stamp = { now: new Date('2026-11-02T10:00:00Z'), appVersion: '1.2.3' }
  const body = {
    termsVersion: 'terms 1; privacy 2',
    termsUpdated: '2026-10-30',
    privacyUpdated: '2026-11-01',
  }
  const accepted = stampTermsAcceptance({ ...body, acceptedAt: 'yesterday' }, stamp)
  expect(accepted).toEqual({ ...body, acceptedAt: '2026-11-02T10:00:00.000Z', appVersion: '1.2.3' })
  expect(stampTermsAcceptance({ ...body, privacyUpdated: ' ' }, stamp)).toBeNull()
  expect(parseTermsAcceptance({ ...accepted, termsVersion: 'x'.repeat(101) })).toBeNull()
})
