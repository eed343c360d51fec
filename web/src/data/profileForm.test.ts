/*
 * Checks which faults a profile form reports, when setup may go on, when two profiles count as
 * equal and when an acceptance of the terms still holds. Forms start from the draft of no profile,
 * and each case changes just the fields it is about.
 */
import { expect, test } from 'vitest'
import { draftFromProfile } from '#shared/profile.ts'
import { nameStepDraft, nameStepReady, profileErrors, sameProfile } from './profileForm.ts'
import { TERMS_ACCEPTANCE, termsAccepted } from './terms.ts'

const EMAIL = "That doesn't look like an email address."
const PHONE = "That doesn't look like a phone number."
const empty = draftFromProfile(null)

// A number of 7 digits passes while 6 or 16 fail, and a plus may stand only in front. The check of
// addresses is loose: 'ada@a..org' passes.
test.each([
  [{}, {}],
  [{ email: ' ada@songs.example.org ' }, {}],
  [{ email: 'ada@a..org' }, {}],
  [{ email: 'ada@org' }, { email: EMAIL }],
  [{ email: 'a da@x.org' }, { email: EMAIL }],
  [{ email: 'ada@x@y.org' }, { email: EMAIL }],
  [{ phone: '+1 (555) 010-9999' }, {}],
  [{ phone: '555-0109' }, {}],
  [{ phone: '555 010' }, { phone: PHONE }],
  [{ phone: '1234567890123456' }, { phone: PHONE }],
  [{ phone: '1+5550109' }, { phone: PHONE }],
  [{ phone: '5550109x' }, { phone: PHONE }],
])('of the form with %j the faults are %j', (fields, errors) => {
  // With the name required, each filled-in case would also report a missing first name.
  expect(profileErrors({ ...empty, ...fields }, { nameRequired: false })).toEqual(errors)
})

test('a first name is asked for only where something else was written', () => {
  // An empty draft stands for no profile, so no name is missing; a last name alone makes a
  // profile.
  expect(profileErrors(empty)).toEqual({})
  expect(profileErrors({ ...empty, lastName: 'Lovelace' })).toEqual({ firstName: 'Add your first name.' })
})

test('setup goes on with an email address and nothing else', () => {
  expect(nameStepReady({ ...empty, firstName: 'Ada' })).toBe(false)
  expect(nameStepReady({ ...empty, email: 'ada@x.org' })).toBe(true)
  expect(nameStepDraft(null).links).toEqual([''])
  expect(nameStepDraft({ firstName: '', links: ['x.org'] }).links).toEqual(['x.org'])
})

test('two profiles are the same when they would be kept alike', () => {
  // Both sides are compared as they'd be kept, so outer blanks and a missing list of links make no
  // difference. The order of links does.
  expect(sameProfile({ firstName: ' Ada ' }, { firstName: 'Ada', links: [] })).toBe(true)
  expect(sameProfile({ firstName: ' ' }, null)).toBe(true)
  const links = ['x.org', 'y.org']
  expect(sameProfile({ firstName: '', links }, { firstName: '', links: links.toReversed() })).toBe(false)
})

test('terms that have changed since must be accepted again', () => {
  const stamp = { acceptedAt: '2026-11-02T10:00:00.000Z', appVersion: '1.2.3' }
  expect(TERMS_ACCEPTANCE.termsVersion).toBe('terms 2026-10-30; privacy 2026-11-01')
  expect(termsAccepted({ ...TERMS_ACCEPTANCE, ...stamp })).toBe(true)
  // Only the version differs from the accepted case above, so it alone decides.
  expect(termsAccepted({ ...TERMS_ACCEPTANCE, ...stamp, termsVersion: 'terms 2025-10-30' })).toBe(false)
  expect(termsAccepted(undefined)).toBe(false)
})
