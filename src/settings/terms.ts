import { isRecord } from '../shared/isRecord.ts'
import type { TermsAcceptance } from '../shared/settings.ts'

const FIELD_MAX_CHARS = 100

const isField = (value: unknown): value is string =>
  typeof value === 'string' && value.trim() !== '' && value.length <= FIELD_MAX_CHARS

export function parseTermsAcceptance(value: unknown): TermsAcceptance | null {
  if (!isRecord(value)) return null
  const { acceptedAt, termsVersion, termsUpdated, privacyUpdated, appVersion } = value
  const whole =
    isField(acceptedAt) &&
    isField(termsVersion) &&
    isField(termsUpdated) &&
    isField(privacyUpdated) &&
    isField(appVersion)
  return whole ? { acceptedAt, termsVersion, termsUpdated, privacyUpdated, appVersion } : null
}

export interface TermsStamp {
  now: Date
  appVersion: string
}

/** The page names the texts it showed; when and by which version is for this Mac to say. */
export function stampTermsAcceptance(body: unknown, stamp: TermsStamp) {
  if (!isRecord(body)) return null
  return parseTermsAcceptance({ ...body, acceptedAt: stamp.now.toISOString(), appVersion: stamp.appVersion })
}
