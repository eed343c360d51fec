import {
  draftFromProfile,
  looksLikeEmail,
  looksLikePhone,
  PROFILE_LINK_MAX_CHARS,
  PROFILE_LINKS_MAX,
  type ProfileDraft,
  profileFromDraft,
  type UserProfile,
} from '#shared/profile.ts'

/** What to say under a field that can't stay as it is. */
export type ProfileErrors = Partial<Record<'firstName' | 'email' | 'phone' | 'links', string>>

/** An empty form has no fault: it says that there is no profile. */
export function profileErrors(draft: ProfileDraft, { nameRequired = true } = {}) {
  const profile = profileFromDraft(draft)
  const errors: ProfileErrors = {}
  if (nameRequired && profile?.firstName === '') errors.firstName = 'Add your first name.'
  if (profile?.email && !looksLikeEmail(profile.email)) {
    errors.email = "That doesn't look like an email address."
  }
  if (profile?.phone && !looksLikePhone(profile.phone)) {
    errors.phone = "That doesn't look like a phone number."
  }
  return errors
}

/** What the server would refuse all settings for. */
export function linkErrors(draft: ProfileDraft): Pick<ProfileErrors, 'links'> {
  const links = profileFromDraft(draft)?.links ?? []
  if (links.length > PROFILE_LINKS_MAX) return { links: `There’s room for ${PROFILE_LINKS_MAX} links.` }
  if (links.every(({ length }) => length <= PROFILE_LINK_MAX_CHARS)) return {}
  return { links: `A link can have ${PROFILE_LINK_MAX_CHARS} characters at most.` }
}

export const hasProfileErrors = (errors: ProfileErrors) => Object.keys(errors).length > 0

/** Setup asks for an email address and nothing else. */
export const isSetupProfileComplete = (profile: UserProfile | null) => looksLikeEmail(profile?.email ?? '')

/** Whether setup may go on from this form. */
export const nameStepReady = (draft: ProfileDraft) =>
  isSetupProfileComplete(profileFromDraft(draft)) &&
  !hasProfileErrors(profileErrors(draft, { nameRequired: false }))

/** A first empty link shows what belongs there. */
export function nameStepDraft(profile: UserProfile | null) {
  const draft = draftFromProfile(profile)
  return draft.links.length ? draft : { ...draft, links: [''] }
}

const kept = (profile: UserProfile | null) => JSON.stringify(profileFromDraft(draftFromProfile(profile)))

export const sameProfile = (one: UserProfile | null, other: UserProfile | null) => kept(one) === kept(other)
