import { createHash, timingSafeEqual } from 'node:crypto'
import { Refusal } from './refusal.ts'
import type { Call } from './route.ts'

/** Each opens its own routes and no others. */
type KeySetting = 'CONTROL_PLANE_ADMIN_KEY' | 'CONTROL_PLANE_BUILDS_KEY' | 'CONTROL_PLANE_HELP_KEY'

const bearerOf = ({ headers }: Call) => /^Bearer (\S+)$/.exec(headers.authorization ?? '')?.[1] ?? ''

const digest = (text: string) => createHash('sha256').update(text).digest()

/** A setting that is empty opens nothing. */
export function requireKey(call: Call, setting: KeySetting) {
  const key = call.plane.env[setting]?.trim()
  if (!key) throw new Refusal(503, "This isn't switched on at this control plane")
  if (!timingSafeEqual(digest(bearerOf(call)), digest(key))) throw new Refusal(401, "The key isn't right")
}

/**
 * The secret that a user's phone and Mac share, and by which they meet here. A short one could be guessed, or chosen by
 * two accounts, so it has to be 32 random bytes in base64url.
 */
export function requireCredential(call: Call) {
  const credential = bearerOf(call)
  if (!/^[\w-]{43}$/.test(credential)) throw new Refusal(401, "The account's credential is missing")
  return credential
}
