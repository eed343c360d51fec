/*
 * Tidies what a sign-up form sends and reads stored sign-ups back. The normalize functions each
 * take untrusted input and return either ok with the cleaned value or ok false with a message for
 * the sender. Reading is more lenient: a field of the wrong type becomes null or a fallback, and
 * only a record without an address is dropped. The same prefix serves for building keys and for
 * listing, so sign-ups are found where their keys place them.
 */
import { cutText } from '../../src/shared/cutText.ts'
import { isRecord } from '../../src/shared/isRecord.ts'
import { timedKeyName } from './objectKeys.ts'
import { loadRecords, type SpacesConfig } from './spaces.ts'

export const SIGNUPS_PREFIX = 'signups/'
const EMAIL_MAX = 254
export const SIGNUP_NAME_MAX = 100
export const SIGNUP_PHONE_MAX = 40
const REFERRER_MAX = 500
/**
 * Longer tags are cut to this, where a longer name, phone or referrer is refused.
 */
const TAG_CHARS = 100

/** Stricter than elsewhere: the last part of the domain has two characters, so that "me@mail.c" is noticed. */
const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/

/** Which link brought the visitor. */
export interface SignupUtm {
  source: string | null
  medium: string | null
  campaign: string | null
}

export interface SignupContact {
  firstName: string | null
  lastName: string | null
  phone: string | null
}

const PAGE_DESIGNS = ['quiet', 'current'] as const

/** One who asked to try the beta. */
export interface SignupRecord extends SignupContact {
  email: string
  /**
   * Empty if the stored record has none, which puts it first in the list.
   */
  createdAt: string
  userAgent: string | null
  referrer: string | null
  utm: SignupUtm | null
  platform: string
  source: string | null
  /** Of the page they saw. */
  design?: (typeof PAGE_DESIGNS)[number]
}

/**
 * The literal false lets callers tell the two results apart by ok, and reach error or the value
 * without a cast.
 */
const refuse = (error: string) => ({ ok: false, error }) as const

export function normalizeSignupEmail(value: unknown) {
  const email = typeof value === 'string' ? value.trim().toLowerCase() : ''
  if (!email) return refuse('email is required')
  if (email.length > EMAIL_MAX) return refuse('email is too long')
  if (!EMAIL.test(email)) return refuse('Enter a valid email address.')
  return { ok: true, email } as const
}

/**
 * The order decides which error is told when several fields are wrong. The first name is the key
 * in both the body and the contact, the second is the wording in messages.
 */
const CONTACT_FIELDS = [
  ['firstName', 'first name', SIGNUP_NAME_MAX],
  ['lastName', 'last name', SIGNUP_NAME_MAX],
  ['phone', 'phone', SIGNUP_PHONE_MAX],
] as const

/** All of it may be missing: the older form asked for the address alone. */
export function normalizeSignupContact(body: Record<string, unknown>) {
  const contact: SignupContact = { firstName: null, lastName: null, phone: null }
  for (const [field, label, most] of CONTACT_FIELDS) {
    // Only null and undefined count as missing. Other values that aren't text, such as 7 or false,
    // are refused on the next line.
    const value = body[field] ?? ''
    if (typeof value !== 'string') return refuse(`${label} must be text`)
    // Inner runs of white space shrink to one space before the length is measured, so "+1 555
    // 010" is stored as "+1 555 010".
    const text = value.trim().replace(/\s+/g, ' ')
    if (text.length > most) return refuse(`${label} is too long`)
    // A field of nothing but spaces is kept as null, so there is one way to say that it wasn't
    // given.
    contact[field] = text || null
  }
  return { ok: true, contact } as const
}

export function normalizeSignupReferrer(value: unknown) {
  const given = value ?? ''
  if (typeof given !== 'string') return refuse('referrer must be a string')
  const referrer = given.trim()
  if (referrer.length > REFERRER_MAX) return refuse('referrer is too long')
  return { ok: true, referrer: referrer || null } as const
}

const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null)

/**
 * An empty text counts as no tag, like null. If none of the three says anything, the whole object
 * gives way to null.
 */
const utmOrNull = (utm: SignupUtm) => (Object.values(utm).some(Boolean) ? utm : null)

/** A tag that makes no sense is no reason to lose whoever followed the link. */
export function normalizeSignupUtm(body: Record<string, unknown>) {
  // Trimmed before it is cut, so leading spaces don't use up the 100 characters. Text that is
  // empty afterwards becomes null.
  const tag = (value: unknown) => cutText(textOrNull(value)?.trim() ?? '', TAG_CHARS) || null
  const utm = utmOrNull({
    source: tag(body.utmSource),
    medium: tag(body.utmMedium),
    campaign: tag(body.utmCampaign),
  })
  // Has the form of the other results though it can't fail, so callers can treat them alike.
  return { ok: true, utm } as const
}

/** The first that fits: an iPad also speaks of "Mac OS X", and an Android phone of "Linux". */
const PLATFORMS = [
  [/iphone|ipad|ipod/i, 'iOS'],
  [/macintosh|mac os x/i, 'macOS'],
  [/windows/i, 'Windows'],
  [/linux/i, 'Linux'],
] as const

export function parsePlatformFromUserAgent(userAgent: string | null | undefined) {
  if (!userAgent) return 'Unknown'
  // A missing user agent was "Unknown" above; one that is there but fits no pattern, such as
  // "curl/8.5.0", is "Other".
  return PLATFORMS.find(([words]) => words.test(userAgent))?.[1] ?? 'Other'
}

export const buildSignupObjectKey = (now = new Date(), id?: string) =>
  `${SIGNUPS_PREFIX}${timedKeyName(now, id)}.json`

/**
 * Gives back the entry of the list, so the result has the narrow type, and undefined for any other
 * value.
 */
export const pageDesign = (value: unknown) => PAGE_DESIGNS.find((design) => design === value)

function parseUtm(stored: unknown) {
  // Records without tags, or with something else in their place, end here.
  if (!isRecord(stored)) return null
  const { source, medium, campaign } = stored
  return utmOrNull({
    source: textOrNull(source),
    medium: textOrNull(medium),
    campaign: textOrNull(campaign),
  })
}

/** Also reads what the older form left behind. */
export function parseSignupRecord(raw: unknown): SignupRecord | null {
  if (!isRecord(raw) || typeof raw.email !== 'string') return null
  // Kept aside because it is needed twice: as a field, and for the platform when none was stored.
  const userAgent = textOrNull(raw.userAgent)
  const design = pageDesign(raw.design)
  return {
    email: raw.email,
    firstName: textOrNull(raw.firstName),
    lastName: textOrNull(raw.lastName),
    phone: textOrNull(raw.phone),
    createdAt: textOrNull(raw.createdAt) ?? '',
    userAgent,
    referrer: textOrNull(raw.referrer),
    utm: parseUtm(raw.utm),
    platform: textOrNull(raw.platform) ?? parsePlatformFromUserAgent(userAgent),
    source: textOrNull(raw.source),
    ...(design && { design }),
  }
}

/** Oldest first. */
export async function listSignupRecords(config: SpacesConfig) {
  const records = await loadRecords(config, SIGNUPS_PREFIX, parseSignupRecord)
  // Comparing text gives the order of time as long as the dates share one ISO form. Records
  // without a date come before all others.
  return records.sort((one, other) => one.createdAt.localeCompare(other.createdAt))
}
