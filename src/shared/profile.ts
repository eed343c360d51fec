import { isRecord } from './isRecord.ts'
import { isTextList } from './isTextList.ts'

/** Who the user is, as far as they care to say. It stays on their Mac. */
export interface UserProfile {
  firstName: string
  lastName?: string
  email?: string
  phone?: string
  links?: string[]
}

/** A profile while it's written: every field is there, and may be empty. */
export interface ProfileDraft {
  firstName: string
  lastName: string
  email: string
  phone: string
  links: string[]
}

export const PROFILE_TEXT_MAX_CHARS = 200
export const PROFILE_LINKS_MAX = 20
export const PROFILE_LINK_MAX_CHARS = 500

/** Catches typos; verifies nothing. */
export const looksLikeEmail = (text: string) => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text.trim())

export function looksLikePhone(text: string) {
  const digits = text.replace(/[^0-9]/g, '').length
  return /^\+?[0-9\s().-]+$/.test(text.trim()) && digits >= 7 && digits <= 15
}

export const draftFromProfile = (profile: UserProfile | null): ProfileDraft => ({
  firstName: profile?.firstName ?? '',
  lastName: profile?.lastName ?? '',
  email: profile?.email ?? '',
  phone: profile?.phone ?? '',
  links: [...(profile?.links ?? [])],
})

const TEXT_FIELDS = ['firstName', 'lastName', 'email', 'phone'] as const

/** A profile as it's kept: trimmed, without empty fields; null when nothing is left of it. */
export function profileFromDraft(draft: ProfileDraft): UserProfile | null {
  const profile: UserProfile = { firstName: '' }
  for (const key of TEXT_FIELDS) {
    const text = draft[key].trim()
    if (text) profile[key] = text
  }
  const links = draft.links.map((link) => link.trim()).filter(Boolean)
  if (links.length) profile.links = links
  return profile.firstName || Object.keys(profile).length > 1 ? profile : null
}

/** Whether there is a name, which is told to whoever gets a private link. */
export const isProfileComplete = (profile: UserProfile | null) => Boolean(profile?.firstName.trim())

export type ProfileCheck = { ok: true; profile: UserProfile | null } | { ok: false; error: string }

const refuse = (error: string): ProfileCheck => ({ ok: false, error })

/** Checks what was sent, and answers it as it's kept. */
export function validateProfile(value: unknown): ProfileCheck {
  if (value === null) return { ok: true, profile: null }
  if (!isRecord(value)) return refuse('profile must be an object or null')

  const draft = draftFromProfile(null)
  for (const key of TEXT_FIELDS) {
    const field = value[key] ?? ''
    if (typeof field !== 'string') return refuse(`profile.${key} must be a string`)
    draft[key] = field.trim()
    if (draft[key].length > PROFILE_TEXT_MAX_CHARS) {
      return refuse(`profile.${key} is too long (${PROFILE_TEXT_MAX_CHARS} characters at most)`)
    }
  }
  if (draft.email && !looksLikeEmail(draft.email)) {
    return refuse("profile.email doesn't look like an email address")
  }
  if (draft.phone && !looksLikePhone(draft.phone)) {
    return refuse("profile.phone doesn't look like a phone number")
  }

  const entries: unknown = value.links ?? []
  if (!isTextList(entries)) {
    return refuse('profile.links must be a list of strings')
  }
  const profile = profileFromDraft({ ...draft, links: entries })
  const links = profile?.links ?? []
  if (links.length > PROFILE_LINKS_MAX)
    return refuse(`profile.links holds ${PROFILE_LINKS_MAX} links at most`)
  if (links.some((link) => link.length > PROFILE_LINK_MAX_CHARS)) {
    return refuse(`each link in profile.links is ${PROFILE_LINK_MAX_CHARS} characters at most`)
  }
  return { ok: true, profile }
}
