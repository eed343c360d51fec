/*
 * Gives the addresses of the legal texts and tells whether a stored acceptance covers them as they
 * are now. Both dates go into one version string, which is compared whole, so a change to either
 * text ends earlier acceptances.
 */
import { ADDRESSES } from '#shared/buildSettings.ts'
import type { ShownTerms, TermsAcceptance } from '#shared/settings.ts'

export const TERMS_URL = `${ADDRESSES.webSite}/terms`
export const PRIVACY_URL = `${ADDRESSES.webSite}/privacy`

/** When each text was last changed. Another date makes setup ask again. */
const TERMS_UPDATED = '2026-10-30'
const PRIVACY_UPDATED = '2026-11-01'

const TERMS_VERSION = `terms ${TERMS_UPDATED}; privacy ${PRIVACY_UPDATED}`

export const TERMS_ACCEPTANCE: ShownTerms = {
  termsVersion: TERMS_VERSION,
  termsUpdated: TERMS_UPDATED,
  privacyUpdated: PRIVACY_UPDATED,
}

/**
 * Without a stored acceptance the comparison is with undefined, which gives false.
 */
export const termsAccepted = (stored: TermsAcceptance | null | undefined) =>
  stored?.termsVersion === TERMS_VERSION
