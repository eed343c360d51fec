/*
 * Takes sign-ups from the web site and lists them for the holder of the admin key. A form passes
 * through the normalizers one after another, then the hourly limit, and is stored as one record
 * with the time, browser and platform added. The list reads those records back from the store.
 */
import { requireKey } from '../credentials.ts'
import { limitByAddress } from '../limitByAddress.ts'
import { storeOf } from '../plane.ts'
import { Refusal } from '../refusal.ts'
import { jsonFields, type Route } from '../route.ts'
import {
  buildSignupObjectKey,
  listSignupRecords,
  normalizeSignupContact,
  normalizeSignupEmail,
  normalizeSignupReferrer,
  normalizeSignupUtm,
  pageDesign,
  parsePlatformFromUserAgent,
  type SignupRecord,
} from '../signups.ts'
import { putJsonObject } from '../spaces.ts'

const isAddressLimited = limitByAddress()

export const signupRoutes: readonly Route[] = [
  {
    method: 'POST',
    path: '/v1/signups',
    async handle(call) {
      const form = await jsonFields(call)
      // The checks run in turn and the first that fails ends the request, so a form with several
      // mistakes hears of one at a time.
      const email = normalizeSignupEmail(form.email)
      if (!email.ok) throw new Refusal(400, email.error)
      const contact = normalizeSignupContact(form)
      if (!contact.ok) throw new Refusal(400, contact.error)
      const referrer = normalizeSignupReferrer(form.referrer)
      if (!referrer.ok) throw new Refusal(400, referrer.error)

      const now = call.plane.now()
      // Asked only after the form has passed, so that a mistyped address doesn't cost one of the
      // hour's places.
      if (isAddressLimited(call.address, now.getTime())) {
        throw new Refusal(429, 'Too many sign-ups at this internet address. Try again in an hour.')
      }
      const userAgent = call.headers['user-agent'] ?? null
      // Without a design the spread below adds nothing, so the record lacks the field instead of
      // holding null.
      const design = pageDesign(form.design)
      const record: SignupRecord = {
        email: email.email,
        ...contact.contact,
        createdAt: now.toISOString(),
        userAgent,
        referrer: referrer.referrer,
        utm: normalizeSignupUtm(form).utm,
        platform: parsePlatformFromUserAgent(userAgent),
        source: 'web',
        ...(design && { design }),
      }
      await putJsonObject(storeOf(call.plane), buildSignupObjectKey(now), record)
      return { status: 200, body: { ok: true } }
    },
  },
  {
    method: 'GET',
    path: '/v1/signups',
    async handle(call) {
      requireKey(call, 'CONTROL_PLANE_ADMIN_KEY')
      return { status: 200, body: { signups: await listSignupRecords(storeOf(call.plane)) } }
    },
  },
]
