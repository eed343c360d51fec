import type { UserProfile } from '../shared/profile.ts'

/** The name a private link shows its listener; without a first name there is none. */
export function senderNameFromProfile(profile: UserProfile | null) {
  const first = profile?.firstName.trim()
  return first ? `${first} ${profile?.lastName?.trim() ?? ''}`.trim() : null
}

const SCHEME = /^[a-z][a-z0-9+.-]*:/i

/** The first link that is a web address, in its normalised form. */
export function senderWebsiteFromProfile(profile: UserProfile | null) {
  for (const entry of profile?.links ?? []) {
    const link = entry.trim()
    if (!link || /\s/.test(link)) continue
    const address = SCHEME.test(link) ? link : `https://${link}`
    if (!URL.canParse(address)) continue
    const url = new URL(address)
    if (/^https?:$/.test(url.protocol) && url.hostname.includes('.')) return url.href
  }
  return null
}
